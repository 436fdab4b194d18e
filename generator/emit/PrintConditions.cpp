#include "generator/emit/PrintConditions.h"

#include "generator/SourceWriter.h"
#include "generator/emit/SourceConstants.h"

namespace generator {

using Kind = FormElement::Kind;

static Condition isPropertyPresent(const OperationDefinition::PropertyMember &property,
                                   const std::string &owner) {
  std::string field = owner + "getProperties()." + toIdentifier(property.name);
  if (property.constraint.isFlag)
    return {field};
  if (property.constraint.isOptional)
    return {field + ".has_value()"};
  if (property.constraint.defaultValue.empty())
    return {"true"};
  return {format("$0 != $1($2)", {field, property.constraint.storage, property.constraint.defaultValue})};
}

Condition isPresent(const OperationFacts &facts, const FormReference &subject, const std::string &owner) {
  std::string number = subject.index();
  switch (subject.kind) {
  case FormReference::Kind::Operand:
    // A list of operand lists is present if it has any list, even an empty one.
    if (const auto &group = facts.op.operandGroups[subject.number]; group.isNested())
      return {owner + "get" + toCamelCase(group.name) + "().empty()", false};
    return {owner + "getODSOperands(" + number + ").empty()", false};
  case FormReference::Kind::Result:
    return {owner + "getODSResults(" + number + ").empty()", false};
  case FormReference::Kind::Attribute: {
    const auto &attribute = facts.op.attributes[subject.number];
    if (attribute.constraint.presence == Presence::Defaulted)
      return {format("differsFromDefault(op, $0description, $1)", {owner, quote(attribute.name)})};
    return {owner + "get" + toCamelCase(attribute.name) + "Attr()"};
  }
  case FormReference::Kind::Property:
    return isPropertyPresent(facts.op.propertyMembers[subject.number], owner);
  case FormReference::Kind::Region:
    return facts.op.regionGroups[subject.number].isVariadic
               ? Condition{"op->getNumRegions() > " + number}
               : Condition{"op->getRegion(" + number + ").empty()", false};
  case FormReference::Kind::Successor:
    return {"op->getNumSuccessors() > " + number};
  case FormReference::Kind::AllOperands:
    return {"op->getNumOperands() > 0"};
  case FormReference::Kind::AllResults:
    return {"op->getNumResults() > 0"};
  case FormReference::Kind::AllRegions:
    return {"op->getNumRegions() > 0"};
  case FormReference::Kind::None:
    break;
  }
  return {"true"};
}

Condition isPresent(const OperationFacts &facts, const FormElement &element, const std::string &owner) {
  return isPresent(facts, findReference(facts, element), owner);
}

bool isAlwaysThere(const OperationFacts &facts, const FormElement &element) {
  return element.kind == Kind::Literal || isAlwaysThere(facts, findReference(facts, element));
}

bool isAlwaysThere(const OperationFacts &facts, const FormReference &subject) {
  const OperationDefinition &op = facts.op;
  switch (subject.kind) {
  case FormReference::Kind::Operand:
  case FormReference::Kind::Result:
    return groupOf(op, subject).isSingle();
  case FormReference::Kind::Attribute:
    return op.attributes[subject.number].constraint.presence == Presence::Required;
  case FormReference::Kind::Property: {
    const PropertyConstraint &property = op.propertyMembers[subject.number].constraint;
    return property.defaultValue.empty() && !property.isFlag;
  }
  case FormReference::Kind::Successor:
    return !op.successorGroups[subject.number].isVariadic;
  default:
    return false;
  }
}

/// Adds to `found` the elements that may be printed directly before `punctuation`. `isNext` says whether
/// `punctuation` may follow the last element. Returns whether it may follow the text before the first one.
static bool findElementsBefore(const OperationFacts &facts, const std::vector<FormElement> &elements,
                               const std::string &punctuation, bool isNext,
                               std::set<const FormElement *> &found) {
  for (auto element = elements.rbegin(); element != elements.rend(); ++element) {
    if (element->isLayout())
      continue;
    if (isNext)
      found.insert(&*element);
    if (element->kind == Kind::OptionalPart) {
      bool isOther = findElementsBefore(facts, element->otherwise, punctuation, isNext, found);
      isNext = findElementsBefore(facts, element->elements, punctuation, isNext, found) || isOther;
    } else if (element->kind == Kind::ClauseSet) {
      for (const FormElement &clause : element->elements)
        findElementsBefore(facts, clause.elements, punctuation, isNext, found);
    } else if (element->kind == Kind::FunctionType) {
      isNext = punctuation == "(";
    } else if (isAlwaysThere(facts, *element)) {
      isNext = element->text == punctuation;
    }
  }
  return isNext;
}

std::set<const FormElement *> findElementsBefore(const OperationFacts &facts,
                                                 const std::vector<FormElement> &form,
                                                 const std::string &punctuation) {
  std::set<const FormElement *> found;
  findElementsBefore(facts, form, punctuation, false, found);
  return found;
}

static const FormElement *findAnchor(const std::vector<FormElement> &elements) {
  for (const FormElement &element : elements)
    if (element.isAnchor)
      return &element;
  return nullptr;
}

Condition isFirstBranchWritten(const OperationFacts &facts, const FormElement &part,
                               const std::string &owner) {
  if (const FormElement *anchor = findAnchor(part.elements))
    return isPresent(facts, *anchor, owner);
  return !isPresent(facts, *findAnchor(part.otherwise), owner);
}

const FormElement *findClauseAnchor(const FormElement &clause) {
  for (const FormElement &element : clause.elements)
    if (element.kind != Kind::Literal && !element.isLayout())
      return &element;
  return nullptr;
}

}  // namespace generator
