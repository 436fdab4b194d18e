/*
 * Describes how the text of one form element can begin, so that ambiguous forms can be found.
 * describeText first handles elements whose kind alone settles the answer, then goes by the part
 * of the operation that the element refers to. The helpers fill an ElementText with the tokens
 * that can start the text, the tokens that parsing takes for it, whether it may be absent, and
 * tokens that are misread behind it. Tokens are samples: "i32" stands for types and "1" for
 * numbers.
 */
#include "generator/emit/FormText.h"

#include "generator/emit/Subject.h"

namespace generator {

namespace {

using Kind = FormElement::Kind;
using Group = OperationDefinition::ValueGroup;

// Tokens beside words and punctuation.
const std::string operand = "%", successor = "^", region = "{}", type = "i32", symbol = "@", text = "\"",
                  number = "1";

/// One, none or several; only those that may be none are looked for.
ElementText describeValues(const std::string &start, const Group *group, const Starts &misreadBehind) {
  // A null group means that no single group is known, as for all operands together, so it is
  // treated like a variadic one.
  if (group && group->isSingle())
    return {{start}};
  Starts behind = misreadBehind;
  // An optional group holds at most one value, so a comma behind it can't continue a list. For an
  // optional operand, {",", "="} becomes {"="}.
  if (group && !group->isVariadic())
    behind.erase(",");
  std::string first = group && group->isNested() ? "(" : start;
  return {{first}, {first}, true, behind};
}

ElementText describeTypes(const OperationFacts &facts, const Subject &subject) {
  const Group *group = subject.kind == Subject::Kind::Operand  ? &facts.op.operandGroups[subject.number]
                       : subject.kind == Subject::Kind::Result ? &facts.op.resultGroups[subject.number]
                                                               : nullptr;
  ElementText result = describeValues(type, group, {","});
  // That of a function.
  result.taken.insert("(");
  // "(" is always taken, but it is a possible start only where the constraint leaves the type's
  // class open.
  if (!group || group->values.type.cppClass == "pyxo::Type")
    result.starts.insert("(");
  return result;
}

Starts startsOf(const AttributeConstraint &attribute) {
  const std::string &storage = attribute.storageClass;
  // This is a description and not a token; attributes with the same storage class get the same
  // one. The test comes before those of the storage class, so a keyword held in a StringAttr isn't
  // described as a quoted text.
  if (attribute.text == AttributeText::Keyword || attribute.text == AttributeText::Location)
    return {"a case of " + storage};
  if (attribute.text == AttributeText::SymbolName || storage.ends_with("SymbolRefAttr"))
    return {symbol};
  if (storage == "pyxo::StringAttr")
    return {text};
  if (storage == "pyxo::IntegerAttr" || storage == "pyxo::BoolAttr")
    return {number};
  if (storage == "pyxo::TypeAttr")
    return {type, "("};
  if (storage == "pyxo::Attribute" || storage == "pyxo::DictionaryAttr")
    return {text, number, symbol, type, "(", "[", "{"};
  return {text, number, symbol, type, "["};
}

ElementText describeAttribute(const AttributeConstraint &attribute, bool isInGroup) {
  ElementText result = {startsOf(attribute)};
  result.taken = result.starts;
  result.mayBeAbsent = attribute.presence != Presence::Required && !isInGroup;
  // Any attribute is read for most classes, and only then found to be of another.
  bool isLookedFor = attribute.text != AttributeText::Plain || attribute.storageClass == "pyxo::StringAttr" ||
                     attribute.storageClass == "pyxo::SymbolRefAttr";
  // The starts stay as they are and only the taken tokens grow. A plain IntegerAttr starts with
  // "1", yet it also takes a string, a symbol, a type or "[" that stands in its place.
  if (!isLookedFor)
    result.taken = {text, number, symbol, type, "["};
  if (attribute.storageClass == "pyxo::Attribute")
    result.taken.insert({"{", region});
  return result;
}

ElementText describeProperty(const PropertyConstraint &property) {
  static const std::pair<const char *, std::string> tokens[] = {
      {"String", text}, {"Array", "["}, {"List", "["}, {"Integer", number}, {"Boolean", number}};
  // The last match in the table wins: a kind with both "String" and "Array" in its name gets "[".
  // A kind without a match stands for itself.
  std::string start = property.kind;
  for (const auto &[kind, token] : tokens)
    if (property.kind.find(kind) != std::string::npos)
      start = token;
  ElementText result = {{start}, {start}};
  // An absent one is written as "none", which is a type, too.
  if (property.isOptional)
    result.starts.insert(type);
  return result;
}

}  // namespace

ElementText describeText(const OperationFacts &facts, const FormElement &element, bool isInGroup) {
  if (isInGroup && isImplied(facts, element))
    return {.mayBeAbsent = true};
  Subject subject = findSubject(facts, element);
  bool isAttribute = subject.kind == Subject::Kind::Attribute;
  switch (element.kind) {
  case Kind::AttributeDictionary:
    // The region token begins with the same brace, so a dictionary would take that, too.
    return {{"{"}, {"{", region}, true};
  case Kind::AttributeDictionaryWithKeyword:
    return {{"attributes"}, {"attributes"}, true};
  case Kind::PropertyDictionary:
    return {{"<"}, {"<"}, true};
  case Kind::FunctionType:
    return {{"("}};
  case Kind::Custom:
    return {};
  case Kind::Type:
  case Kind::Qualified:
    // An attribute goes on to the second switch, which describes it as if it were named directly.
    if (!isAttribute)
      return describeTypes(facts, subject);
    break;
  default:
    break;
  }
  switch (subject.kind) {
  case Subject::Kind::Attribute:
    return describeAttribute(facts.op.attributes[subject.number].constraint, isInGroup);
  case Subject::Kind::Property:
    return describeProperty(facts.op.propertyMembers[subject.number].constraint);
  case Subject::Kind::Region:
    // A single region is required. A variadic group falls through and is described like the list
    // of all regions; successors work the same way.
    if (!facts.op.regionGroups[subject.number].isVariadic)
      return {{region}, {region}};
    [[fallthrough]];
  case Subject::Kind::AllRegions:
    return {{region}, {region}, true, {","}};
  case Subject::Kind::Successor:
    if (!facts.op.successorGroups[subject.number].isVariadic)
      return {{successor}, {successor}};
    [[fallthrough]];
  case Subject::Kind::AllSuccessors:
    return {{successor}, {successor}, true, {",", "(", ":"}};
  case Subject::Kind::Operand:
    return describeValues(operand, &facts.op.operandGroups[subject.number], {",", "="});
  default:
    return describeValues(operand, nullptr, {",", "="});
  }
}

}  // namespace generator
