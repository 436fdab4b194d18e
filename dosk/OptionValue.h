#pragma once

#include <charconv>
#include <string>
#include <type_traits>
#include <vector>

#include "dosk/Result.h"
#include "dosk/StringRef.h"

namespace dosk {

/// A name that an enumeration option accepts.
template <class T>
struct OptionChoice {
  std::string name;
  T value;
  std::string help;
};

/// Reads the value of an option. Fails if the text isn't exactly one value.
template <class T>
LogicalResult parseOptionValue(StringRef text, T &value, const std::vector<OptionChoice<T>> &choices = {}) {
  if constexpr (std::is_same_v<T, bool>) {
    if (text != "true" && text != "false")
      return failure();
    value = text == "true";
    return success();
  } else if constexpr (std::is_integral_v<T>) {
    T read;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), read);
    if (error != std::errc() || end != text.data() + text.size())
      return failure();
    value = read;
    return success();
  } else if constexpr (std::is_enum_v<T>) {
    for (const OptionChoice<T> &choice : choices) {
      if (text == choice.name) {
        value = choice.value;
        return success();
      }
    }
    return failure();
  } else {
    value = text.str();
    return success();
  }
}

}  // namespace dosk
