#include <algorithm>

#include "generator/emit/Emitters.h"
#include "generator/emit/PrintConditions.h"
#include "generator/model/AttributeConstraints.h"

namespace generator {

namespace {

using Kind = FormElement::Kind;

/// The conditions under which an element is printed: one for each optional part that it is in.
using Path = std::vector<Condition>;

/// Finds the conditions under which the form's text reads back as the same operation. If a part of the
/// operation is present, the text must contain it. If the parser requires a part, it must be present.
class ConditionFinder {
public:
  explicit ConditionFinder(const OperationFacts &facts) : facts(facts), op(facts.op) {}

  std::vector<std::string> find(const std::vector<FormElement> &form) {
    written = countWritten(op, form);
    beforeColon = findBeforeColon(facts, form);
    visit(form, {});
    forEachElement(form, [&](const FormElement &element) {
      if (element.kind == Kind::Name)
        requireEqualGroups(findReference(facts, element));
    });
    requireSharedType(WrittenTypes(facts, form));
    if (op.hasForm && !hasElement(form, Kind::PropertyDictionary))
      for (const auto &property : op.propertyMembers)
        addPlaces({Kind::Name, property.name}, false, {});
    for (const Piece &piece : pieces)
      addAlternatives(piece.places, piece.isAbsent);
    if (op.hasLossyText)
      conditions.clear();
    conditions.insert(conditions.end(), op.textConditions.begin(), op.textConditions.end());
    return std::move(conditions);
  }

private:
  /// A part of the operation, or the types of a part.
  struct Piece {
    FormReference subject;
    bool isType;
    /// For each place in the form that writes the part: the conditions under which this place is printed.
    std::vector<Path> places;
    /// The condition under which the text can leave out the part. Unset if it never can.
    std::optional<Condition> isAbsent;
  };

  void visit(const std::vector<FormElement> &elements, const Path &path, bool isGroup = false) {
    bool isFirst = true;
    for (const FormElement &element : elements) {
      if (isGroup && !element.isAnchor)
        requirePresence(element, path, isFirst);
      if (!isGroup || isFirst)
        excludeLocation(element);
      isFirst &= element.isLayout();
      visitElement(element, path);
    }
  }

  void visitElement(const FormElement &element, const Path &path) {
    switch (element.kind) {
    case Kind::Name:
      visitName(element, path);
      requireKeywords(findReference(facts, element), path);
      return addPlaces(element, false, {path});
    case Kind::Type:
    case Kind::FunctionType:
      for (const FormElement &subject : element.elements)
        addPlaces(subject, true, {path});
      return;
    case Kind::Custom:
      // Assumes that a custom directive prints all its arguments. What its function prints isn't known here.
      for (const FormElement &parameter : element.elements)
        if (parameter.kind == Kind::Name || parameter.kind == Kind::Type)
          addPlaces(parameter.kind == Kind::Type ? parameter.elements[0] : parameter,
                    parameter.kind == Kind::Type, {path});
      return;
    case Kind::AttributeDictionary:
    case Kind::AttributeDictionaryWithKeyword:
      return visitDictionary(path);
    case Kind::OptionalPart: {
      Condition isFirst = isFirstBranchWritten(facts, element, "op.");
      visit(element.elements, extend(path, isFirst), true);
      return visit(element.otherwise, extend(path, !isFirst), true);
    }
    case Kind::ClauseSet:
      for (const FormElement &clause : element.elements)
        if (const FormElement *anchor = findClauseAnchor(clause))
          visit(clause.elements, extend(path, isPresent(facts, *anchor, "op.")), true);
      return;
    default:
      visit(element.elements, path);
    }
  }

  static Path extend(Path path, Condition fact) {
    path.push_back(std::move(fact));
    return path;
  }

  static bool writesAttribute(const FormElement &element, const FormReference &subject) {
    return (element.kind == Kind::Name || element.kind == Kind::Qualified) &&
           subject.kind == FormReference::Kind::Attribute;
  }

  /// For an attribute that the text may leave out: requires that its value is not a location. The parser
  /// would take a location for that of the operation.
  void excludeLocation(const FormElement &element) {
    FormReference subject = findReference(facts, element);
    if (!writesAttribute(element, subject))
      return;
    const auto &[name, constraint, location] = op.attributes[subject.number];
    bool isAttributeText = constraint.text == AttributeText::Plain || constraint.text == AttributeText::Short;
    // Of the framework's own classes, only these two can hold locations.
    bool mayBeLocation = !constraint.storageClass.starts_with("pyxo::") ||
                         constraint.storageClass == "pyxo::Attribute" ||
                         constraint.storageClass == "pyxo::LocationAttr";
    if (constraint.presence != Presence::Required && isAttributeText && mayBeLocation)
      add("!isa<LocationAttr>(op.get" + toCamelCase(name) + "Attr())");
  }

  /// If an optional part is printed, its attributes and flags must be present: the parser requires the
  /// attributes, and sets the flags to true.
  void requirePresence(const FormElement &element, const Path &path, bool isFirst) {
    FormReference subject = findReference(facts, element);
    bool isAttribute = writesAttribute(element, subject);
    bool isAsked = isAttribute || isFirst || isImplied(facts, element);
    if (subject.kind == FormReference::Kind::None || !isAsked || isAlwaysThere(facts, element))
      return;
    // Attributes that are equal to their default are treated as present, because they can be printed.
    require(isAttribute ? Condition{"op.get" + toCamelCase(op.attributes[subject.number].name) + "Attr()"}
                        : isPresent(facts, element, "op."),
            path);
  }

  /// Requires that a set of bits is not empty: the empty set has no keyword, so it can't be printed.
  void requireKeywords(const FormReference &subject, const Path &path) {
    if (subject.kind != FormReference::Kind::Property)
      return;
    const auto &[name, constraint, location] = op.propertyMembers[subject.number];
    if (constraint.condition.find("isCase(") != std::string::npos)
      require({"hasKeyword(op.get" + toCamelCase(name) + "())"}, path);
  }

  /// If the attribute dictionary is in an optional part that isn't printed, there must be no attributes for
  /// the dictionary.
  void visitDictionary(const Path &path) {
    addAlternatives({path}, Condition{"op->getDiscardableAttrs().empty()"});
    for (const auto &attribute : op.attributes)
      if (!written.count(attribute.name))
        addPlaces({Kind::Name, attribute.name}, false, {path});
  }

  /// If several groups must have the same length, requires that the values can be divided equally.
  void requireEqualGroups(const FormReference &subject) {
    if (!subject.isValue())
      return;
    bool isOperand = subject.kind == FormReference::Kind::Operand;
    const auto &groups = isOperand ? op.operandGroups : op.resultGroups;
    size_t single = countSingle(groups), others = groups.size() - single;
    if (others > 1 && !groups[subject.number].isSingle() &&
        !(isOperand ? facts.hasOperandSizes : facts.hasResultSizes))
      add(format("op->getNum$0() % $1 == $2", {isOperand ? "Operands" : "Results", std::to_string(others),
                                               std::to_string(single % others)}));
  }

  /// For SameOperandsAndResultType: if omitted types follow from the type of a group, this group must not be
  /// empty.
  void requireSharedType(const WrittenTypes &types) {
    FormReference shared = types.findShared(op);
    if (!op.hasTrait(SameOperandsAndResultType) || !shared.isValue() || groupOf(op, shared).isSingle())
      return;
    auto isOmitted = [&](FormReference::Kind kind, size_t count) {
      for (size_t i = 0; i < count; ++i)
        if (!types.contains({kind, i}) && !hasKnownType(op, {kind, i}))
          return true;
      return false;
    };
    if (isOmitted(FormReference::Kind::Operand, op.operandGroups.size()) ||
        isOmitted(FormReference::Kind::Result, op.resultGroups.size()))
      require(isPresent(facts, {Kind::Name, groupOf(op, shared).name}, "op."), {});
  }

  /// Adds the condition that `fact` is true whenever the conditions in `path` are true.
  void require(Condition fact, const Path &path) {
    std::vector<Path> alternatives = {{std::move(fact)}};
    for (const Condition &step : path)
      alternatives.push_back({!step});
    addAlternatives(std::move(alternatives), std::nullopt);
  }

  void addPlaces(const FormElement &element, bool isType, const std::vector<Path> &places) {
    FormReference subject = findReference(facts, element);
    if (isType && subject.isValue() && hasKnownType(op, subject))
      return;
    for (Piece &piece : pieces)
      if (piece.subject == subject && piece.isType == isType) {
        piece.places.insert(piece.places.end(), places.begin(), places.end());
        return;
      }
    pieces.push_back({subject, isType, places, findAbsence(element, subject)});
  }

  std::optional<Condition> findAbsence(const FormElement &element, const FormReference &subject) {
    Condition isThere = isPresent(facts, element, "op.");
    if (subject.kind == FormReference::Kind::Property) {
      const auto &[name, constraint, location] = op.propertyMembers[subject.number];
      // A property that the text leaves out gets its default.
      if (constraint.isFlag && constraint.defaultValue == "true")
        return isThere;
      if (constraint.isOptional && constraint.defaultValue != "std::nullopt")
        return Condition{format("op.getProperties().$0 == $1($2)",
                                {toIdentifier(name), constraint.storage, constraint.defaultValue})};
    }
    return isAlwaysThere(facts, element) ? std::nullopt : std::optional(!isThere);
  }

  /// Adds the condition that one of the paths or `other` is true. A path is true if all its conditions are.
  /// Adds nothing if the result is always true.
  void addAlternatives(std::vector<Path> paths, const std::optional<Condition> &other) {
    if (other && std::find(paths.begin(), paths.end(), Path{*other}) == paths.end())
      paths.push_back({*other});
    std::vector<std::string> texts;
    for (Path &path : paths) {
      // Simplifies `a || (!a && b)` to `a || b`.
      std::erase_if(path, [&](const Condition &fact) {
        return std::find(paths.begin(), paths.end(), Path{!fact}) != paths.end();
      });
      if (path.empty())
        return;
      std::vector<std::string> facts;
      for (const Condition &fact : path)
        facts.push_back(fact.str());
      texts.push_back(facts.size() > 1 ? "(" + joinTexts(facts, " && ") + ")" : facts[0]);
    }
    // A single attribute must be converted to `bool` explicitly, unlike the operands of `||` and `&&`.
    bool isAttribute = texts.size() == 1 && texts[0].ends_with("Attr()");
    add(isAttribute ? "static_cast<bool>(" + texts[0] + ")" : joinTexts(texts, " || "));
  }

  void visitName(const FormElement &element, const Path &path) {
    FormReference subject = findReference(facts, element);
    if (subject.kind == FormReference::Kind::Attribute)
      visitAttribute(op.attributes[subject.number], beforeColon.count(&element));
    bool isRegion = subject.kind == FormReference::Kind::Region;
    bool isSingle = isRegion && !op.regionGroups[subject.number].isVariadic;
    // A single region as the anchor needs no condition: it is only printed if it has blocks.
    if ((isRegion || subject.kind == FormReference::Kind::AllRegions) && !(isSingle && element.isAnchor) &&
        (hasImplicitTerminator(op) || op.hasTrait(SingleBlock)))
      require({format("haveBlocks(op->getRegions().slice($0$1))",
                      {std::to_string(subject.number), isSingle ? ", 1" : ""})},
              path);
  }

  void visitAttribute(const OperationDefinition::AttributeMember &attribute, bool isBeforeColon) {
    const AttributeConstraint &constraint = attribute.constraint;
    std::string value = "op.get" + toCamelCase(attribute.name) + "Attr()";
    bool hasAnyType =
        constraint.storageClass == "pyxo::Attribute" || constraint.storageClass == "pyxo::TypedAttr" ||
        (constraint.text == AttributeText::Short && !constraint.storageClass.starts_with("pyxo::"));
    if (constraint.storageClass == "pyxo::StringAttr" && constraint.condition.empty())
      add("isUntyped(" + value + ")");
    else if (constraint.text == AttributeText::Keyword)
      add("hasKeyword(op.get" + toCamelCase(attribute.name) + "())");
    else if (constraint.text == AttributeText::Location && constraint.storageClass == "pyxo::Attribute")
      add("isa<LocationAttr>(" + value + ")");
    else if (constraint.expectedType.empty() && hasAnyType)
      add("hasTypeWithoutParentheses(" + value + ")");
    if (constraint.expectedType.empty() && hasAnyType && isBeforeColon)
      add("showsItsType(" + value + ")");
  }

  void add(const std::string &condition) {
    if (std::find(conditions.begin(), conditions.end(), condition) == conditions.end())
      conditions.push_back(condition);
  }

  const OperationFacts &facts;
  const OperationDefinition &op;
  std::map<std::string, unsigned> written;
  std::set<const FormElement *> beforeColon;
  std::vector<Piece> pieces;
  std::vector<std::string> conditions;
};

}  // namespace

std::string emitTextCondition(const OperationFacts &facts, const std::vector<FormElement> &form,
                              SourceWriter &out) {
  std::vector<std::string> conditions = ConditionFinder(facts).find(form);
  if (conditions.empty())
    return "";
  for (std::string &condition : conditions)
    if (conditions.size() > 1 && condition.find("||") != std::string::npos)
      condition = "(" + condition + ")";
  std::string function = "hasTextFor" + facts.op.className;
  out.block(format("static bool $0(Operation *operation) {", {function}), "}", [&] {
    out.line("$0 op(operation);", facts.op.className);
    out.line("return $0;", joinTexts(conditions, " && "));
  });
  return function;
}

}  // namespace generator
