#pragma once

#include <cstdint>

#include "dosk/StringRef.h"

namespace dosk {

namespace detail {

/// The name of this function, with that of the class in it.
template <class T>
constexpr std::string_view getSignature() {
  return __PRETTY_FUNCTION__;
}
// The same for every class. This header is asked for thousands of names in every unit, so nothing is searched
// twice.
constexpr size_t signaturePrefix = getSignature<int>().find("int");
constexpr size_t signatureSuffix = getSignature<int>().size() - signaturePrefix - 3;

/// The compiler's name of a class.
template <class T>
constexpr std::string_view getCompilerTypeName() {
  constexpr std::string_view signature = getSignature<T>();
  return {signature.data() + signaturePrefix, signature.size() - signaturePrefix - signatureSuffix};
}

/// What the compiler writes in its own way, and how people do: the elements of dense arrays are told apart by
/// their width.
struct TypeNameSpelling {
  std::string_view compiler;
  std::string_view people;
};
constexpr TypeNameSpelling typeNameSpellings[] = {
    {"{anonymous}", "(anonymous namespace)"},
    {"DenseArrayAttrImpl<signed char>", "DenseArrayAttrImpl<int8_t>"},
    {"DenseArrayAttrImpl<short int>", "DenseArrayAttrImpl<int16_t>"},
    {"DenseArrayAttrImpl<int>", "DenseArrayAttrImpl<int32_t>"},
    {"DenseArrayAttrImpl<long int>", "DenseArrayAttrImpl<int64_t>"},
};

/// Whether anything in the table may apply. The built-in function costs the compiler next to nothing.
template <class T>
constexpr bool isSpelledByCompiler() {
  return __builtin_strchr(__PRETTY_FUNCTION__, '{') ||
         __builtin_strstr(__PRETTY_FUNCTION__, "DenseArrayAttrImpl<");
}

/// A name in people's spelling, made while compiling.
template <class T>
struct SpelledTypeName {
  constexpr SpelledTypeName() {
    std::string_view rest = getCompilerTypeName<T>();
    while (!rest.empty()) {
      TypeNameSpelling next = {rest.substr(0, 1), rest.substr(0, 1)};
      for (const TypeNameSpelling &spelling : typeNameSpellings)
        if (rest.starts_with(spelling.compiler))
          next = spelling;
      for (char c : next.people)
        text[size++] = c;
      rest.remove_prefix(next.compiler.size());
    }
  }

  // No spelling doubles its length.
  char text[getCompilerTypeName<T>().size() * 2] = {};
  size_t size = 0;
};
template <class T>
inline constexpr SpelledTypeName<T> spelledTypeName;

}  // namespace detail

/// The name of a class with its namespaces, as in "pyxo::StringAttr" or "(anonymous namespace)::MyPass".
template <class T>
constexpr StringRef getTypeName() {
  if constexpr (detail::isSpelledByCompiler<T>())
    return std::string_view(detail::spelledTypeName<T>.text, detail::spelledTypeName<T>.size);
  else
    return detail::getCompilerTypeName<T>();
}

}  // namespace dosk
