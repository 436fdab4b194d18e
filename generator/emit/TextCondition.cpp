#include <algorithm>

#include "generator/emit/Emitters.h"
#include "generator/emit/PrintConditions.h"
#include "generator/model/AttributeConstraints.h"

namespace generator {

namespace {

using Kind = FormElement::Kind;

/// Conditions that must all be true.
using AllOf = std::vector<Condition>;

/// Finds the conditions under which the text of an operation reads back as the same operation. All other
/// operations are printed in the generic form. Without these conditions, new definitions could lose data
/// unnoticed.
///
/// There are three reasons for such conditions, and the functions are grouped by them. Their comments show an
/// element of a form, and the condition that follows from it. There, `a` and `b` are optional attributes.
class ConditionFinder {
public:
  explicit ConditionFinder(const OperationFacts &facts) : facts(facts), op(facts.op) {}

  std::vector<std::string> find(const std::vector<FormElement> &form) {
    if (!op.hasForm || op.hasLossyText)
      return {};
    written = countWritten(op, form);
    beforeColon = findElementsBefore(facts, form, ":");
    hasPropertyDictionary = hasElement(form, Kind::PropertyDictionary);
    visitAll(form, {});
    requireEqualGroups();
    requireSharedType(WrittenTypes(facts, form));
    // Adds the properties that have no place in the form.
    for (size_t i = 0; i < op.propertyMembers.size(); ++i)
      findPiece({FormReference::Kind::Property, i});
    for (const Piece &piece : pieces)
      requirePlace(piece);
    return std::move(conditions);
  }

private:
  /// Visits the elements of the form, or those of an optional part. `path` contains the conditions under
  /// which they are printed: one for each optional part around them.
  void visitAll(const std::vector<FormElement> &elements, const AllOf &path) {
    bool isInOptionalPart = !path.empty(), isFirst = true;
    for (const FormElement &element : elements) {
      if (isInOptionalPart && !element.isAnchor)
        requirePresence(element, path, isFirst);
      // Behind the first element of an optional part, the parser requires all attributes. So it can't mistake
      // a location there for the location of the operation.
      if (!isInOptionalPart || isFirst)
        excludeLocation(element);
      isFirst &= element.isLayout();
      visit(element, path);
    }
  }

  void visit(const FormElement &element, const AllOf &path) {
    switch (element.kind) {
    case Kind::Name:
      return visitName(element, path);
    case Kind::Qualified:
      return visit(element.elements[0], path);
    case Kind::Type:
    case Kind::FunctionType:
      for (const FormElement &subject : element.elements)
        addTypePlace(subject, path);
      return;
    case Kind::Custom:
      // Assumes that a custom directive prints all its arguments. What its function prints isn't known here.
      for (const FormElement &argument : element.elements)
        if (argument.kind == Kind::Name)
          findPiece(findReference(facts, argument)).places.push_back(path);
        else if (argument.kind == Kind::Type)
          addTypePlace(argument, path);
      return;
    case Kind::AttributeDictionary:
    case Kind::AttributeDictionaryWithKeyword:
      return visitAttributeDictionary(path);
    case Kind::PropertyDictionary:
      addUnwritten(FormReference::Kind::Attribute, op.attributes, path);
      return addUnwritten(FormReference::Kind::Property, op.propertyMembers, path);
    case Kind::OptionalPart: {
      Condition isFirst = isFirstBranchWritten(facts, element, "op.");
      visitAll(element.elements, extend(path, isFirst));
      return visitAll(element.otherwise, extend(path, !isFirst));
    }
    case Kind::ClauseSet:
      for (const FormElement &clause : element.elements)
        if (const FormElement *anchor = findClauseAnchor(clause))
          visitAll(clause.elements, extend(path, isPresent(facts, *anchor, "op.")));
      return;
    // These kinds contain no part of the operation.
    case Kind::Literal:
    case Kind::NoSpace:
    case Kind::Space:
    case Kind::Newline:
    case Kind::Reference:
    case Kind::Struct:
    case Kind::Parameters:
      return;
    }
  }

  void visitName(const FormElement &element, const AllOf &path) {
    FormReference subject = findReference(facts, element);
    if (subject.kind == FormReference::Kind::Attribute)
      requireReadableValue(op.attributes[subject.number], beforeColon.count(&element));
    if (subject.kind == FormReference::Kind::Property)
      requireKeyword(op.propertyMembers[subject.number], path);
    if (subject.kind == FormReference::Kind::Region || subject.kind == FormReference::Kind::AllRegions)
      requireBlocks(element, subject, path);
    findPiece(subject).places.push_back(path);
  }

  static AllOf extend(AllOf path, Condition condition) {
    path.push_back(std::move(condition));
    return path;
  }

  // First reason: the text must contain everything that the operation has.

  /// A part of the operation, or the types of a part.
  struct Piece {
    FormReference subject;
    bool isType;
    /// For each place in the form that writes the part: the conditions under which this place is printed.
    std::vector<AllOf> places = {};
  };

  /// Returns the piece for a part of the operation or its types. Adds one if there is none.
  Piece &findPiece(const FormReference &subject, bool isType = false) {
    for (Piece &piece : pieces)
      if (piece.subject == subject && piece.isType == isType)
        return piece;
    return pieces.emplace_back(Piece{subject, isType});
  }

  void addTypePlace(const FormElement &element, const AllOf &path) {
    FormReference subject = findReference(facts, element);
    if (!subject.isValue() || !hasKnownType(op, subject))
      findPiece(subject, true).places.push_back(path);
  }

  /// Requires that one of the part's places is printed, or that the text can leave out the part.
  ///
  ///   (`by` a^ `,` b)?      op.getAAttr() || !op.getBAttr()
  void requirePlace(const Piece &piece) {
    std::vector<AllOf> alternatives = piece.places;
    if (std::optional<Condition> isOmitted = findOmission(piece.subject))
      alternatives.push_back({*isOmitted});
    addAnyOf(std::move(alternatives));
  }

  /// Returns the condition under which the text can leave out a part; nothing if it never can. A property
  /// that the text leaves out gets its default.
  ///
  ///   attr-dict      !(op.getProperties().n != int64_t(5))      (if 5 is the default of the property n)
  std::optional<Condition> findOmission(const FormReference &subject) {
    Condition isThere = isPresent(facts, subject, "op.");
    if (subject.kind == FormReference::Kind::Property) {
      const auto &[name, constraint, location] = op.propertyMembers[subject.number];
      if (constraint.isFlag && constraint.defaultValue == "true")
        return isThere;
      if (constraint.isOptional && constraint.defaultValue != "std::nullopt")
        return Condition{format("op.getProperties().$0 == $1($2)",
                                {toIdentifier(name), constraint.storage, constraint.defaultValue})};
    }
    return isAlwaysThere(facts, subject) ? std::nullopt : std::optional(!isThere);
  }

  /// If the attribute dictionary is in an optional part that isn't printed, there must be no attributes that
  /// only the dictionary writes.
  ///
  ///   (`by` a^ attr-dict)?      op.getAAttr() || op->getDiscardableAttrs().empty()
  void visitAttributeDictionary(const AllOf &path) {
    addAnyOf({path, {Condition{"op->getDiscardableAttrs().empty()"}}});
    // Otherwise, the property dictionary writes the attributes of the definition.
    if (!hasPropertyDictionary)
      addUnwritten(FormReference::Kind::Attribute, op.attributes, path);
  }

  /// Adds the place of a dictionary to the attributes or properties that no other element writes.
  template <class Parts>
  void addUnwritten(FormReference::Kind kind, const Parts &parts, const AllOf &path) {
    for (size_t i = 0; i < parts.size(); ++i)
      if (!written.count(parts[i].name))
        findPiece({kind, i}).places.push_back(path);
  }

  // Second reason: the operation must have everything that the parser expects.

  /// Requires that `condition` is true if the element with this path is printed.
  void requireIfPrinted(const AllOf &path, Condition condition) {
    std::vector<AllOf> alternatives = {{std::move(condition)}};
    for (const Condition &step : path)
      alternatives.push_back({!step});
    addAnyOf(std::move(alternatives));
  }

  /// If an optional part is printed, its first element must be present, because the parser recognizes the
  /// part by this element. So must its attributes, which the parser expects, and its flags, which it sets to
  /// true.
  ///
  ///   (`by` a^ `,` b)?      op.getBAttr() || !op.getAAttr()
  void requirePresence(const FormElement &element, const AllOf &path, bool isFirst) {
    FormReference subject = findReference(facts, element);
    bool isAttribute = writesAttribute(element, subject);
    bool isExpected = isAttribute || isFirst || isImplied(facts, element);
    if (subject.kind == FormReference::Kind::None || !isExpected || isAlwaysThere(facts, subject))
      return;
    // Attributes that are equal to their default are treated as present, because they can be printed.
    requireIfPrinted(path, isAttribute ? Condition{getterOf(op.attributes[subject.number])}
                                       : isPresent(facts, subject, "op."));
  }

  /// With SingleBlock, the parser adds a block to each region in the text that has none.
  ///
  ///   region      haveBlocks(op->getRegions().slice(0, 1))
  void requireBlocks(const FormElement &element, const FormReference &subject, const AllOf &path) {
    bool isSingle =
        subject.kind == FormReference::Kind::Region && !op.regionGroups[subject.number].isVariadic;
    // A single region as the anchor needs no condition: it is only printed if it has blocks.
    if ((isSingle && element.isAnchor) || !(hasImplicitTerminator(op) || op.hasTrait(SingleBlock)))
      return;
    requireIfPrinted(
        path, {format("haveBlocks(op->getRegions().slice($0$1))", {subject.index(), isSingle ? ", 1" : ""})});
  }

  /// If several groups of operands must have the same length, requires that the operands can be divided
  /// equally.
  ///
  ///   operands      op->getNumOperands() % 2 == 0      (if there are two variadic groups)
  void requireEqualGroups() {
    size_t single = countSingle(op.operandGroups), others = op.operandGroups.size() - single;
    if (others > 1 && !facts.hasOperandSizes)
      add(format("op->getNumOperands() % $0 == $1",
                 {std::to_string(others), std::to_string(single % others)}));
  }

  /// With SameOperandsAndResultType, types that the text leaves out can follow from those of a group. Then
  /// this group must not be empty. If the type of a result follows from that of another result, there must
  /// also be an operand, because results are only compared with operands.
  ///
  ///   x `:` type(x)      !op.getODSOperands(0).empty()      (if x is a variadic operand)
  ///   x `:` type(y)      op->getNumOperands() != 0          (if y is one of two results)
  void requireSharedType(const WrittenTypes &types) {
    FormReference shared = types.findShared(op);
    if (!op.hasTrait(SameOperandsAndResultType) || !shared.isValue())
      return;
    auto isOmitted = [&](FormReference::Kind kind, size_t count) {
      for (size_t i = 0; i < count; ++i)
        if (!types.contains({kind, i}) && !hasKnownType(op, {kind, i}))
          return true;
      return false;
    };
    bool omitsResult = isOmitted(FormReference::Kind::Result, op.resultGroups.size());
    if (!groupOf(op, shared).isSingle() &&
        (omitsResult || isOmitted(FormReference::Kind::Operand, op.operandGroups.size())))
      requireIfPrinted({}, isPresent(facts, shared, "op."));
    if (omitsResult && shared.kind == FormReference::Kind::Result && countSingle(op.operandGroups) == 0)
      add("op->getNumOperands() != 0");
  }

  // Third reason: each value must read back as the same value.

  /// Excludes values of an attribute that would read back as another value. `pyxo/classes/TextConditions.h`
  /// explains these conditions.
  ///
  ///   a             isUntyped(op.getAAttr())                      (if a is a string)
  ///   a             hasTypeWithoutParentheses(op.getAAttr())      (if a can be any attribute)
  ///   a `:` `x`     showsItsType(op.getAAttr())                   (the same)
  void requireReadableValue(const OperationDefinition::AttributeMember &attribute, bool isBeforeColon) {
    const AttributeConstraint &constraint = attribute.constraint;
    std::string value = getterOf(attribute);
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

  /// Requires that a property of an enumeration has a keyword. The empty set of bits has none, so it can't be
  /// printed.
  ///
  ///   n      hasKeyword(op.getN())
  void requireKeyword(const OperationDefinition::PropertyMember &property, const AllOf &path) {
    if (property.constraint.condition.find("isCase(") != std::string::npos)
      requireIfPrinted(path, {"hasKeyword(op.get" + toCamelCase(property.name) + "())"});
  }

  /// If the text may leave out an attribute, its value must not be a location: the parser would take it for
  /// the location of the operation.
  ///
  ///   a      !isa<LocationAttr>(op.getAAttr())      (if a belongs to a dialect)
  void excludeLocation(const FormElement &element) {
    FormReference subject = findReference(facts, element);
    if (!writesAttribute(element, subject))
      return;
    const auto &attribute = op.attributes[subject.number];
    const AttributeConstraint &constraint = attribute.constraint;
    bool isAttributeText = constraint.text == AttributeText::Plain || constraint.text == AttributeText::Short;
    // The checks refuse classes of the framework that can hold locations.
    bool mayBeLocation = !constraint.storageClass.starts_with("pyxo::");
    if (constraint.presence != Presence::Required && isAttributeText && mayBeLocation)
      add("!isa<LocationAttr>(" + getterOf(attribute) + ")");
  }

  static bool writesAttribute(const FormElement &element, const FormReference &subject) {
    return (element.kind == Kind::Name || element.kind == Kind::Qualified) &&
           subject.kind == FormReference::Kind::Attribute;
  }
  static std::string getterOf(const OperationDefinition::AttributeMember &attribute) {
    return "op.get" + toCamelCase(attribute.name) + "Attr()";
  }

  /// Adds the condition that all conditions in one of the lists are true. Adds nothing if this is always so.
  void addAnyOf(std::vector<AllOf> alternatives) {
    std::vector<std::string> texts;
    for (AllOf &alternative : alternatives) {
      // Simplifies `a || (!a && b)` to `a || b`.
      std::erase_if(alternative, [&](const Condition &condition) {
        return std::find(alternatives.begin(), alternatives.end(), AllOf{!condition}) != alternatives.end();
      });
      if (alternative.empty())
        return;
      std::vector<std::string> terms;
      for (const Condition &condition : alternative)
        terms.push_back(condition.str());
      std::string text = terms.size() > 1 ? "(" + joinTexts(terms, " && ") + ")" : terms[0];
      if (std::find(texts.begin(), texts.end(), text) == texts.end())
        texts.push_back(text);
    }
    // A single attribute must be converted to `bool` explicitly, unlike the operands of `||` and `&&`.
    bool isAttribute = texts.size() == 1 && texts[0].ends_with("Attr()");
    add(isAttribute ? "static_cast<bool>(" + texts[0] + ")" : joinTexts(texts, " || "));
  }

  void add(const std::string &condition) {
    if (std::find(conditions.begin(), conditions.end(), condition) == conditions.end())
      conditions.push_back(condition);
  }

  const OperationFacts &facts;
  const OperationDefinition &op;
  std::map<std::string, unsigned> written;
  std::set<const FormElement *> beforeColon;
  bool hasPropertyDictionary = false;
  std::vector<Piece> pieces;
  std::vector<std::string> conditions;
};

}  // namespace

std::string emitTextCondition(const OperationFacts &facts, const std::vector<FormElement> &form,
                              SourceWriter &out) {
  std::vector<std::string> conditions = ConditionFinder(facts).find(form);
  if (conditions.empty() && facts.op.textConditions.empty())
    return "";
  for (std::string &condition : conditions)
    if (conditions.size() > 1 && condition.find("||") != std::string::npos)
      condition = "(" + condition + ")";
  std::string function = "hasTextFor" + facts.op.className;
  out.block(format("static bool $0(Operation *operation) {", {function}), "}", [&] {
    out.line("$0 op(operation);", facts.op.className);
    for (const auto &[condition, location] : facts.op.textConditions)
      out.lineFrom(location, "if (!($0))\n  return false;", condition);
    out.line("return $0;", conditions.empty() ? "true" : joinTexts(conditions, " && "));
  });
  return function;
}

}  // namespace generator
