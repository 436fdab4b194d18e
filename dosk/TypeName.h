#pragma once

#include <cstdint>

#include "dosk/StringRef.h"

namespace dosk {

namespace detail {

/// The compiler's text for this function, which contains the name of `T`.
template <class T>
constexpr std::string_view getSignature() {
  return __PRETTY_FUNCTION__;
}
// The lengths of the text before and after the class name in `getSignature`. They are the same for every
// class, so they are computed only once. This saves compile time.
constexpr size_t signaturePrefix = getSignature<int>().find("int");
constexpr size_t signatureSuffix = getSignature<int>().size() - signaturePrefix - 3;

/// The name of a class as the compiler writes it.
template <class T>
constexpr std::string_view getCompilerTypeName() {
  constexpr std::string_view signature = getSignature<T>();
  return {signature.data() + signaturePrefix, signature.size() - signaturePrefix - signatureSuffix};
}

/// A part of a type name, in two versions: as the compiler writes it, and as people write it.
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

/// Whether the compiler might write the name of `T` differently from people. Uses built-in functions to save
/// compile time.
template <class T>
constexpr bool isSpelledByCompiler() {
  return __builtin_strchr(__PRETTY_FUNCTION__, '{') ||
         __builtin_strstr(__PRETTY_FUNCTION__, "DenseArrayAttrImpl<");
}

/// The name of `T` as people write it.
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

  // No replacement is more than twice as long as the original.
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
