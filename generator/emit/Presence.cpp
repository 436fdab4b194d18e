/*
 * Answers whether an element of a form has something to write, at two different times. isPresent
 * and isFirstBranchWritten return C++ conditions that the generated code evaluates for each
 * operation, while isAlwaysThere decides during generation, from the definition alone. A Fact
 * pairs an expression with whether it is to be negated, so that emptiness tests can be turned
 * around without nested text. The owner is a prefix for accessors, which lets the same conditions
 * be used on another object.
 */
#include "generator/emit/Presence.h"

#include "generator/SourceWriter.h"
#include "generator/emit/SourceConstants.h"

namespace generator {

using Kind = FormElement::Kind;

static Fact isPropertyPresent(const OperationDefinition::PropertyMember &property, const std::string &owner) {
  std::string field = owner + "getProperties()." + toIdentifier(property.name);
  // The order of these tests matters: a flag is its own condition, an optional member asks
  // has_value, and only what remains is compared with its default.
  if (property.constraint.isFlag)
    return {field};
  if (property.constraint.isOptional)
    return {field + ".has_value()"};
  if (property.constraint.defaultValue.empty())
    return {"true"};
  // The default is converted to the storage type first. With storage T and default 4 the condition
  // is getProperties().n != T(4), so a member that equals its default counts as absent.
  return {format("$0 != $1($2)", {field, property.constraint.storage, property.constraint.defaultValue})};
}

Fact isPresent(const OperationFacts &facts, const FormElement &element, const std::string &owner) {
  // A directive is judged by its first parameter alone, and one without parameters is always
  // written.
  if (element.kind == Kind::Custom)
    return element.elements.empty() ? Fact{"true"} : isPresent(facts, element.elements[0], owner);
  Subject subject = findSubject(facts, element);
  std::string number = std::to_string(subject.number);
  switch (subject.kind) {
  case Subject::Kind::Operand:
    // The false negates the expression: the operand is present if the list is not empty.
    return {owner + "getODSOperands(" + number + ").empty()", false};
  case Subject::Kind::Result:
    return {owner + "getODSResults(" + number + ").empty()", false};
  case Subject::Kind::Attribute: {
    const auto &attribute = facts.op.attributes[subject.number];
    if (attribute.constraint.presence == Presence::Defaulted)
      return {format("differsFromDefault(op, $0description, $1)", {owner, quote(attribute.name)})};
    return {owner + "get" + toCamelCase(attribute.name) + "Attr()"};
  }
  case Subject::Kind::Property:
    return isPropertyPresent(facts.op.propertyMembers[subject.number], owner);
  case Subject::Kind::Region:
    // The group number is compared with the count of regions, which works because each group
    // before a variadic one holds exactly one region.
    return facts.op.regionGroups[subject.number].isVariadic
               ? Fact{"op->getNumRegions() > " + number}
               : Fact{"op->getRegion(" + number + ").empty()", false};
  case Subject::Kind::Successor:
    return {"op->getNumSuccessors() > " + number};
  case Subject::Kind::AllOperands:
    return {"op->getNumOperands() > 0"};
  case Subject::Kind::AllRegions:
    return {"op->getNumRegions() > 0"};
  default:
    return {"op->getNumResults() > 0"};
  }
}

bool isAlwaysThere(const OperationFacts &facts, const FormElement &element) {
  const OperationDefinition &op = facts.op;
  Subject subject = findSubject(facts, element);
  switch (subject.kind) {
  case Subject::Kind::Operand:
    return op.operandGroups[subject.number].isSingle();
  case Subject::Kind::Result:
    return op.resultGroups[subject.number].isSingle();
  case Subject::Kind::Attribute:
    return op.attributes[subject.number].constraint.presence == Presence::Required;
  case Subject::Kind::Property: {
    const PropertyConstraint &property = op.propertyMembers[subject.number].constraint;
    return property.defaultValue.empty() && !property.isFlag;
  }
  case Subject::Kind::Successor:
    return !op.successorGroups[subject.number].isVariadic;
  default:
    // Other elements that are there without fail are literals. Regions also end up here and get
    // false.
    return element.kind == Kind::Literal;
  }
}

static const FormElement *findAnchor(const std::vector<FormElement> &elements) {
  for (const FormElement &element : elements)
    if (element.isAnchor)
      return &element;
  return nullptr;
}

// The marked element may be in either branch. If it is in the second, the first is written exactly
// when that element is absent, hence the negation. One of the two branches must contain a marked
// element.
Fact isFirstBranchWritten(const OperationFacts &facts, const FormElement &group, const std::string &owner) {
  if (const FormElement *anchor = findAnchor(group.elements))
    return isPresent(facts, *anchor, owner);
  return !isPresent(facts, *findAnchor(group.otherwise), owner);
}

// Clauses have no marked element, so the first one that is neither literal nor layout stands for
// the whole clause: in "by" n it is n. The result is null for a clause of literals only.
const FormElement *findClauseAnchor(const FormElement &clause) {
  for (const FormElement &element : clause.elements)
    if (element.kind != Kind::Literal && !element.isLayout())
      return &element;
  return nullptr;
}

}  // namespace generator
