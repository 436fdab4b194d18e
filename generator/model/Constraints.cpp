/*
 * Builds the C++ condition texts and the modified copies of constraints that definitions are
 * written with. Conditions are plain strings in which the empty one always holds, and both `allOf`
 * and `anyOf` resolve that case before `join` adds parentheses. `withDefault` and `where` change a
 * copy, so a shared constraint can be refined repeatedly without affecting its other users.
 */
#include "generator/model/Constraints.h"

#include <algorithm>

namespace generator {

static std::string join(const std::vector<std::string> &conditions, const std::string &separator) {
  // A single condition stays without parentheses; "a" and "b" become "(a) && (b)".
  if (conditions.size() == 1)
    return conditions[0];
  std::string result;
  for (const std::string &condition : conditions)
    result += (result.empty() ? "(" : separator + "(") + condition + ")";
  return result;
}
std::string allOf(std::vector<std::string> conditions) {
  std::erase(conditions, "");
  return join(conditions, " && ");
}
std::string anyOf(const std::vector<std::string> &conditions) {
  bool holdsAlways = std::find(conditions.begin(), conditions.end(), "") != conditions.end();
  return holdsAlways ? "" : join(conditions, " || ");
}

AttributeConstraint AttributeConstraint::withDefault(std::string value) const {
  AttributeConstraint result = *this;
  result.presence = Presence::Defaulted;
  if (write.empty()) {
    result.defaultValue = std::move(value);
    return result;
  }
  // Inserts the default into `write`, the expression that creates the attribute from a plain C++ value.
  result.defaultValue = write;
  // With `write` as "builder.getI64IntegerAttr(value)" and the default "4", this yields
  // "builder.getI64IntegerAttr(4)". Occurrences followed by a dot are skipped, and only the first
  // remaining one is replaced.
  size_t position = result.defaultValue.find("value");
  while (position != std::string::npos && result.defaultValue.substr(position, 6) == "value.")
    position = result.defaultValue.find("value", position + 1);
  if (position != std::string::npos)
    result.defaultValue.replace(position, 5, value);
  return result;
}

PropertyConstraint PropertyConstraint::withDefault(std::string value) const {
  PropertyConstraint result = *this;
  result.defaultValue = std::move(value);
  return result;
}

PropertyConstraint PropertyConstraint::where(std::string newCondition, std::string newSummary) const {
  PropertyConstraint result = *this;
  result.condition = allOf({condition, std::move(newCondition)});
  result.summary = std::move(newSummary);
  return result;
}

}  // namespace generator
