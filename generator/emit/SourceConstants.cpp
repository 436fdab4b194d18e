#include "generator/emit/SourceConstants.h"

#include <cctype>

#include "generator/emit/OperationFacts.h"
#include "generator/model/AttributeConstraints.h"

namespace generator {

std::string quote(const std::string &text) {
  std::string result = "\"";
  for (char character : text) {
    if (character == '"' || character == '\\')
      result += '\\';
    if (character == '\n')
      result += "\\n";
    else
      result += character;
  }
  return result + "\"";
}

/// Returns "anyNonTokenType" for "any non-token type".
static std::string makeName(const std::string &summary) {
  constexpr size_t longEnough = 48;
  std::string name;
  bool startsWord = false;
  for (char character : summary) {
    if (!std::isalnum(static_cast<unsigned char>(character))) {
      startsWord = true;
      if (name.size() > longEnough)
        break;
      continue;
    }
    int letter = startsWord && !name.empty() ? std::toupper(character)
                 : name.empty()              ? std::tolower(character)
                                             : character;
    name += static_cast<char>(letter);
    startsWord = false;
  }
  if (name.empty() || std::isdigit(static_cast<unsigned char>(name[0])))
    return "a" + name;
  return toIdentifier(name);
}

/// Uses the class name if there is no summary.
static std::string makeName(const std::string &summary, const std::string &className) {
  return makeName(summary.empty() ? className.substr(className.rfind(':') + 1) : summary);
}

SourceConstants::SourceConstants(const std::string &path) : ownNamespace(makeName(path)) {}

std::string SourceConstants::define(const std::string &type, std::string name, const std::string &value,
                                    const DefinitionLocation &location) {
  auto [entry, isNew] = names.try_emplace(type + value);
  if (!isNew)
    return entry->second;
  if (unsigned times = timesUsed[name]++)
    name += "_" + std::to_string(times + 1);
  lines.push_back({"constexpr " + type + " " + name + " = {" + value + "};", location});
  return entry->second = ownNamespace + "::" + name;
}

std::string SourceConstants::refer(const TypeConstraint &constraint, const DefinitionLocation &location) {
  if (constraint.condition.empty() && constraint.build.empty())
    return "";
  std::string value = constraint.condition.empty() ? "nullptr" : asFunction(constraint);
  value += ", " + quote(constraint.summary);
  if (!constraint.build.empty())
    value += ", [](Builder &builder) -> Type { return " + constraint.build + "; }";
  return define("TypeConstraint", makeName(constraint.summary, constraint.cppClass), value, location);
}

std::string SourceConstants::refer(const AttributeConstraint &constraint,
                                   const DefinitionLocation &location) {
  std::string test = testOfAnyClass(constraint);
  if (test.empty())
    return "";
  return define("AttributeConstraint", makeName(constraint.summary, constraint.storageClass),
                "[](Attribute attribute) { return " + test + "; }, " + quote(constraint.summary) +
                    (constraint.condition.empty() ? ", true" : ""),
                location);
}

void SourceConstants::emit(const std::string &nameSpace, SourceWriter &out) const {
  if (lines.empty())
    return;
  out.inNamespace(nameSpace + "::" + ownNamespace);
  for (const auto &[line, location] : lines)
    out.lineFrom(location, "$0", line);
  out.inNamespace("");
}

}  // namespace generator
