#pragma once

#include "pyxo/text/AsmParser.h"

namespace pyxo {

/// Reads a parameter or property of the C++ type `T`. Specialise it for your own classes; the specialisations
/// for types of the framework are below.
template <class T, class Second = T>
struct FieldParser;

template <std::integral T>
struct FieldParser<T, T> {
  template <class ParserT>
  static dosk::FailureOr<T> parse(ParserT &parser) {
    T value{};
    if (parser.parseInteger(value))
      return dosk::failure();
    return value;
  }
};

template <>
struct FieldParser<std::string, std::string> {
  template <class ParserT>
  static dosk::FailureOr<std::string> parse(ParserT &parser) {
    std::string text;
    if (parser.parseString(text))
      return dosk::failure();
    return text;
  }
};

/// The context owns the text, so the result stays valid as long as the context exists.
template <>
struct FieldParser<dosk::StringRef, dosk::StringRef> {
  template <class ParserT>
  static dosk::FailureOr<dosk::StringRef> parse(ParserT &parser) {
    std::string text;
    if (parser.parseString(text))
      return dosk::failure();
    return StringAttr::get(parser.getContext(), text).getValue();
  }
};

/// An attribute or type whose class has a `parse` function can be written without its prefix. All others are
/// written in full.
template <class T>
requires std::derived_from<T, Attribute>
struct FieldParser<T, T> {
  template <class ParserT>
  static dosk::FailureOr<T> parse(ParserT &parser) {
    T value;
    if (parser.parseCustomAttributeWithFallback(value))
      return dosk::failure();
    return value;
  }
};
template <class T>
requires std::derived_from<T, Type>
struct FieldParser<T, T> {
  template <class ParserT>
  static dosk::FailureOr<T> parse(ParserT &parser) {
    T value;
    if (parser.parseCustomTypeWithFallback(value))
      return dosk::failure();
    return value;
  }
};

template <std::derived_from<Type> T>
struct FieldParser<std::optional<T>, std::optional<T>> {
  template <class ParserT>
  static dosk::FailureOr<std::optional<T>> parse(ParserT &parser) {
    SourcePosition start = parser.getCurrentLocation();
    Type type;
    OptionalParseResult read = parser.parseOptionalType(type);
    if (!read.has_value())
      return std::optional<T>();
    if (failed(*read))
      return dosk::failure();
    T typeOfClass = dyn_cast<T>(type);
    if (!typeOfClass)
      return parser.emitError(start, "invalid kind of type specified");
    return std::optional<T>(typeOfClass);
  }
};
template <class T>
requires(std::same_as<T, std::string> ||
         std::same_as<T, dosk::StringRef>) struct FieldParser<std::optional<T>, std::optional<T>> {
  template <class ParserT>
  static dosk::FailureOr<std::optional<T>> parse(ParserT &parser) {
    std::string text;
    if (parser.parseOptionalString(text))
      return std::optional<T>();
    // A `StringRef` only refers to a text. So the text is stored in an attribute, which the context keeps.
    return std::optional<T>(StringAttr::get(parser.getContext(), text).getValue());
  }
};

/// Reads the key of a resource.
template <std::derived_from<AsmDialectResourceHandle> T>
struct FieldParser<T, T> {
  template <class ParserT>
  static dosk::FailureOr<T> parse(ParserT &parser) {
    return parser.template parseResourceHandle<T>();
  }
};

/// Returns `std::nullopt` if no integer or attribute follows.
template <class T>
requires(std::integral<T> ||
         std::derived_from<T, Attribute>) struct FieldParser<std::optional<T>, std::optional<T>> {
  template <class ParserT>
  static dosk::FailureOr<std::optional<T>> parse(ParserT &parser) {
    std::optional<T> value = T{};
    OptionalParseResult read;
    if constexpr (std::integral<T>)
      read = parser.parseOptionalInteger(*value);
    else
      read = parser.parseOptionalAttribute(*value);
    if (!read.has_value())
      value.reset();
    else if (failed(*read))
      return dosk::failure();
    return value;
  }
};

/// Reads one or more elements, separated by commas.
template <class ContainerT>
requires requires(ContainerT &container, typename ContainerT::value_type element) {
  container.push_back(std::move(element));
  requires !std::same_as<ContainerT, std::string>;
}
struct FieldParser<ContainerT, ContainerT> {
  template <class ParserT>
  static dosk::FailureOr<ContainerT> parse(ParserT &parser) {
    ContainerT elements;
    dosk::ParseResult result = parser.parseCommaSeparatedList([&]() -> dosk::ParseResult {
      auto element = FieldParser<typename ContainerT::value_type>::parse(parser);
      if (failed(element))
        return dosk::failure();
      elements.push_back(std::move(*element));
      return dosk::success();
    });
    if (result)
      return dosk::failure();
    return elements;
  }
};

/// Returns a SmallVector, because an ArrayRef doesn't own its elements.
template <class T>
struct FieldParser<dosk::ArrayRef<T>, dosk::ArrayRef<T>> : FieldParser<dosk::SmallVector<T>> {};

}  // namespace pyxo
