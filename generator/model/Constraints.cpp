#include "generator/model/Constraints.h"

namespace generator {

AttributeConstraint AttributeConstraint::withDefault(std::string value) const {
  AttributeConstraint result = *this;
  result.presence = Presence::Defaulted;
  if (write.empty()) {
    result.defaultValue = std::move(value);
    return result;
  }
  // Uses the expression that creates the attribute from a plain C++ value, and inserts the default into it.
  result.defaultValue = write;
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
  result.condition =
      condition.empty() ? std::move(newCondition) : "(" + condition + ") && (" + newCondition + ")";
  result.summary = std::move(newSummary);
  return result;
}

}  // namespace generator
