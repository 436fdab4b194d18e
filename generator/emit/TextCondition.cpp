#include <algorithm>

#include "generator/emit/Emitters.h"
#include "generator/emit/PrintConditions.h"
#include "generator/model/AttributeConstraints.h"

namespace generator {

namespace {

using Kind = FormElement::Kind;

/// What holds where an element is written, as the anchors of the groups around it decide.
using Path = std::vector<Condition>;

/// Lists what has to hold so that a form can say all of an operation: what is there must be written
/// somewhere, and what is written must be there where the parser will ask for it.
class ConditionFinder {
public:
  explicit ConditionFinder(const OperationFacts &facts) : facts(facts), op(facts.op) {}

  std::vector<std::string> find(const std::vector<FormElement> &form) {
    written = countWritten(form);
    beforeColon = findBeforeColon(facts, form);
    visit(form, {});
    forEachElement(form, [&](const FormElement &element) {
      if (element.kind == Kind::Name)
        requireEqualGroups(findReference(facts, element));
    });
    if (op.hasForm && !hasElement(form, Kind::PropertyDictionary))
      for (const auto &property : op.propertyMembers)
        addPlaces({Kind::Name, property.name}, false, {});
    for (const Piece &piece : pieces)
      addAlternatives(piece.places, piece.isAbsent);
    if (op.hasFixedText)
      conditions.clear();
    conditions.insert(conditions.end(), op.textConditions.begin(), op.textConditions.end());
    return std::move(conditions);
  }

private:
  /// A part of the operation, or the types of one.
  struct Piece {
    FormReference subject;
    bool isType;
    /// Where the form writes it.
    std::vector<Path> places;
    /// When a text without it reads back as the same; nothing for what is always there.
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
      visitName(element);
      requireKeywords(findReference(facts, element), path);
      return addPlaces(element, false, {path});
    case Kind::Type:
    case Kind::FunctionType:
      for (const FormElement &subject : element.elements)
        addPlaces(subject, true, {path});
      return;
    case Kind::Custom:
      // Only its author knows what a directive writes, but it can't write anything where it isn't called.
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

  /// Where an attribute may be missing, a location would be that of the operation.
  void excludeLocation(const FormElement &element) {
    FormReference subject = findReference(facts, element);
    if (element.kind != Kind::Name || subject.kind != FormReference::Kind::Attribute)
      return;
    const AttributeConstraint &constraint = op.attributes[subject.number].constraint;
    if (constraint.presence != Presence::Required && constraint.text == AttributeText::Plain &&
        testOfAnyClass(constraint).empty())
      add("!isa<LocationAttr>(op.get" + toCamelCase(element.text) + "Attr())");
  }

  /// Inside a group, attributes can't be left out, and flags are true without a word.
  void requirePresence(const FormElement &element, const Path &path, bool isFirst) {
    FormReference subject = findReference(facts, element);
    bool isAttribute = element.kind == Kind::Name && subject.kind == FormReference::Kind::Attribute;
    bool isAsked = isAttribute || isFirst || isImplied(facts, element);
    if (subject.kind == FormReference::Kind::None || !isAsked || isAlwaysThere(facts, element))
      return;
    // A default can be written, too.
    require(isAttribute ? Condition{"op.get" + toCamelCase(element.text) + "Attr()"}
                        : isPresent(facts, element, "op."),
            path);
  }

  /// An enumeration may hold a set, which has no text when it is empty.
  void requireKeywords(const FormReference &subject, const Path &path) {
    if (subject.kind != FormReference::Kind::Property)
      return;
    const auto &[name, constraint, location] = op.propertyMembers[subject.number];
    if (constraint.condition.find("isCase(") != std::string::npos)
      require({"hasKeyword(op.get" + toCamelCase(name) + "())"}, path);
  }

  /// A dictionary that may be missing takes the attributes that no other element writes with it.
  void visitDictionary(const Path &path) {
    addAlternatives({path}, Condition{"op->getDiscardableAttrs().empty()"});
    for (const auto &attribute : op.attributes)
      if (!written.count(attribute.name))
        addPlaces({Kind::Name, attribute.name}, false, {path});
  }

  /// Where groups share their length, a value may be left over that belongs to none of them.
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

  /// The fact has to hold where the path leads.
  void require(Condition fact, const Path &path) {
    std::vector<Path> alternatives = {{std::move(fact)}};
    for (const Condition &step : path)
      alternatives.push_back({!step});
    addAlternatives(std::move(alternatives), std::nullopt);
  }

  void addPlaces(const FormElement &element, bool isType, const std::vector<Path> &places) {
    FormReference subject = findReference(facts, element);
    if (isType && isKnownAnyway(subject))
      return;
    for (Piece &piece : pieces)
      if (piece.subject == subject && piece.isType == isType) {
        piece.places.insert(piece.places.end(), places.begin(), places.end());
        return;
      }
    pieces.push_back({subject, isType, places, findAbsence(element, subject)});
  }

  /// Whether the constraint gives the type where the text has none.
  bool isKnownAnyway(const FormReference &subject) {
    if (subject.kind == FormReference::Kind::Operand)
      return !op.operandGroups[subject.number].values.type.build.empty();
    return subject.kind == FormReference::Kind::Result && op.resultGroups[subject.number].isSingle() &&
           !op.resultGroups[subject.number].values.type.build.empty();
  }

  std::optional<Condition> findAbsence(const FormElement &element, const FormReference &subject) {
    Condition isThere = isPresent(facts, element, "op.");
    if (subject.kind == FormReference::Kind::Property) {
      const auto &[name, constraint, location] = op.propertyMembers[subject.number];
      // What is not there reads back as its default, which may be something.
      if (constraint.isFlag && constraint.defaultValue == "true")
        return isThere;
      if (constraint.isOptional && constraint.defaultValue != "std::nullopt")
        return Condition{format("op.getProperties().$0 == $1($2)",
                                {toIdentifier(name), constraint.storage, constraint.defaultValue})};
    }
    return isAlwaysThere(facts, element) ? std::nullopt : std::optional(!isThere);
  }

  /// Adds the condition that all facts of one path hold, or else `other`, unless that is always so.
  void addAlternatives(std::vector<Path> paths, const std::optional<Condition> &other) {
    if (other && std::find(paths.begin(), paths.end(), Path{*other}) == paths.end())
      paths.push_back({*other});
    std::vector<std::string> texts;
    for (Path &path : paths) {
      // Where this path is asked, the single facts of others don't hold.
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
    // Only an operator makes an attribute a truth value by itself.
    bool isAttribute = texts.size() == 1 && texts[0].ends_with("Attr()");
    add(isAttribute ? "static_cast<bool>(" + texts[0] + ")" : joinTexts(texts, " || "));
  }

  void visitName(const FormElement &element) {
    FormReference subject = findReference(facts, element);
    if (subject.kind == FormReference::Kind::Attribute)
      visitAttribute(op.attributes[subject.number], beforeColon.count(&element));
    bool isRegion =
        subject.kind == FormReference::Kind::Region && !op.regionGroups[subject.number].isVariadic;
    bool areRegions =
        subject.kind == FormReference::Kind::Region || subject.kind == FormReference::Kind::AllRegions;
    // A group shows its anchor only where there is something to show.
    if (areRegions && !(isRegion && element.isAnchor) &&
        (hasImplicitTerminator(op) || op.hasTrait(SingleBlock)))
      add("haveBlocks(op->getRegions())");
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
