/*
 * Records what a definition says about an attribute, a type or an enumeration, for later use by
 * the generator. The chained calls only store their arguments in public fields and return the same
 * object. Calls that fill a list add to it, while a repeated call that sets a single field
 * replaces the earlier value. The queries on attributes and types derive their answers from these
 * fields, so they are meaningful only once the chain is complete.
 */
#include "generator/model/AttrOrTypeDefinition.h"

#include <algorithm>
#include <cctype>

namespace generator {

using AttrOrType = AttrOrTypeDefinition;

AttrOrType::AttrOrTypeDefinition(Kind kind, std::string className, std::string mnemonic,
                                 DefinitionLocation location)
    : kind(kind),
      className(std::move(className)),
      mnemonic(std::move(mnemonic)),
      location(std::move(location)) {
  // Needs `this->`, because the constructor's parameter of the same name has already been moved
  // from.
  messageName = this->className;
  std::string suffix = isAttribute() ? "Attr" : "Type";
  // Only the suffix of the definition's own kind is cut: an attribute "ShapeAttr" becomes "Shape",
  // but an attribute "ShapeType" keeps its full name.
  if (messageName.ends_with(suffix))
    messageName.resize(messageName.size() - suffix.size());
}

AttrOrType &AttrOrType::parameter(std::string name, std::string cppType, ParameterOptions options,
                                  DefinitionLocation location) {
  parameters.push_back({std::move(name), std::move(cppType), std::move(options), std::move(location)});
  return *this;
}
AttrOrType &AttrOrType::selfType(std::string value, DefinitionLocation location) {
  hasSelfType = true;
  selfTypeValue = std::move(value);
  // The name must be "type", because `isSelfType` recognizes the parameter by it.
  return parameter("type", "pyxo::Type", {}, std::move(location));
}
AttrOrType &AttrOrType::requiredSelfType(std::string cppType, DefinitionLocation location) {
  hasSelfType = true;
  // Leaves `selfTypeValue` alone. While that is empty, `infersTypeFromContent` returns false.
  return parameter("type", std::move(cppType), {}, std::move(location));
}
AttrOrType &AttrOrType::form(std::string elements, DefinitionLocation location) {
  formText = std::move(elements);
  formLocation = std::move(location);
  // A separate flag, so that a form with empty text still counts in `hasText`.
  hasForm = true;
  return *this;
}
AttrOrType &AttrOrType::ownText() {
  hasOwnText = true;
  return *this;
}
AttrOrType &AttrOrType::blankAfterMnemonic(std::string condition) {
  blankCondition = std::move(condition);
  return *this;
}
AttrOrType &AttrOrType::named(std::string name) {
  messageName = std::move(name);
  return *this;
}
AttrOrType &AttrOrType::verifier() {
  hasVerifier = true;
  return *this;
}
AttrOrType &AttrOrType::predicate(std::string summary, std::string test, DefinitionLocation location) {
  predicates.push_back({std::move(summary), std::move(test), std::move(location)});
  return *this;
}
AttrOrType &AttrOrType::checked() {
  isAlwaysChecked = true;
  return *this;
}
AttrOrType &AttrOrType::implements(std::string interface, std::vector<Method> methods,
                                   DefinitionLocation location) {
  interfaces.push_back({std::move(interface), std::move(methods), std::move(location)});
  return *this;
}
AttrOrType &AttrOrType::base(std::string cppClass, std::string header) {
  baseClass = std::move(cppClass);
  // The header is optional, so this can append an empty string.
  headers.push_back(std::move(header));
  return *this;
}
AttrOrType &AttrOrType::ownStorage(std::string cppClass) {
  storageClass = std::move(cppClass);
  return *this;
}
AttrOrType &AttrOrType::onlyBuilder(std::string result, std::string parameters, std::string body,
                                    DefinitionLocation location) {
  builders.push_back({std::move(result), std::move(parameters), std::move(body), std::move(location)});
  return *this;
}
AttrOrType &AttrOrType::members(std::string declarations) {
  memberDeclarations.push_back(std::move(declarations));
  return *this;
}
AttrOrType &AttrOrType::include(std::string header) {
  headers.push_back(std::move(header));
  return *this;
}

// Returns the first match. The pointer goes into the vector, so a later call of `parameter` can
// invalidate it.
const AttrOrType::Parameter *AttrOrType::findParameter(const std::string &name) const {
  for (const Parameter &parameter : parameters)
    if (parameter.name == name)
      return &parameter;
  return nullptr;
}
bool AttrOrType::hasGeneratedChecks() const {
  // Only a condition counts here; a parameter with just a summary causes no check.
  bool hasTests = std::any_of(parameters.begin(), parameters.end(), [](const Parameter &parameter) {
    return !parameter.options.condition.empty();
  });
  return isAlwaysChecked || hasTests || !predicates.empty();
}
bool AttrOrType::isChecked() const { return hasVerifier || hasGeneratedChecks(); }

EnumerationDefinition::EnumerationDefinition(std::string qualifiedName, std::string summary, unsigned width,
                                             DefinitionLocation location)
    : messageName(qualifiedName), summary(std::move(summary)), width(width), location(std::move(location)) {
  // This local variable hides the field `separator`, which stays 0 until `bits` sets it.
  // "a::b::Kind" is split at the last "::" into the namespace "a::b" and the name "Kind"; without
  // "::", the namespace stays empty.
  size_t separator = qualifiedName.rfind("::");
  if (separator != std::string::npos)
    nameSpace = qualifiedName.substr(0, separator);
  name = separator == std::string::npos ? qualifiedName : qualifiedName.substr(separator + 2);
}

EnumerationDefinition &EnumerationDefinition::value(std::string name, uint64_t number, std::string keyword,
                                                    DefinitionLocation location) {
  // Must run before `name` is moved below. "ReadOnly" gives the keyword "readonly". The cast to
  // `unsigned char` matters because `std::tolower` is undefined for most negative values.
  if (keyword.empty())
    for (char letter : name)
      keyword += static_cast<char>(std::tolower(static_cast<unsigned char>(letter)));
  // The order follows the fields of `Case`, where the keyword comes before the number, unlike in
  // this function's parameters.
  cases.push_back({std::move(name), std::move(keyword), number, std::move(location)});
  return *this;
}
EnumerationDefinition &EnumerationDefinition::bits(char newSeparator) {
  separator = newSeparator;
  return *this;
}
EnumerationDefinition &EnumerationDefinition::named(std::string newName) {
  messageName = std::move(newName);
  return *this;
}
EnumerationDefinition &EnumerationDefinition::integerAttribute() {
  hasIntegerAttribute = true;
  return *this;
}

}  // namespace generator
