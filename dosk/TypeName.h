#pragma once

#include <string>

#include "dosk/StringRef.h"

namespace dosk {

namespace detail {

/// The compiler's name of a class, as it stands in the name of a function.
template <class T>
constexpr std::string_view getRawTypeName() {
  std::string_view name = __PRETTY_FUNCTION__;
  name.remove_prefix(name.find("T = ") + 4);
  // What follows the class is "]" or "; " and the value of another alias.
  return name.substr(0, std::min(name.find("; std::"), name.size() - 1));
}

/// The name as people write it: unnamed namespaces in words, integers by their width.
DOSK_EXPORT std::string makeTypeName(std::string_view rawName);

}  // namespace detail

template <class T>
constexpr bool isInAnonymousNamespace() {
  return detail::getRawTypeName<T>().find("{anonymous}") != std::string_view::npos;
}

/// The name of a class with its namespaces, as in "pyxo::StringAttr" or "(anonymous namespace)::MyPass".
template <class T>
StringRef getTypeName() {
  static const std::string name = detail::makeTypeName(detail::getRawTypeName<T>());
  return name;
}

}  // namespace dosk
