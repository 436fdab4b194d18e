#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>

#include "dosk/Stream.h"
#include "pyxo/ir/UniquedHandle.h"
#include "pyxo/text/FieldParser.h"

// Enumerations in IR. A table lists the cases of each enumeration. The functions here convert between cases,
// their keywords, and integers.

namespace pyxo {

struct EnumerationCase {
  dosk::StringRef keyword;
  uint64_t value;
};

struct EnumerationDescription {
  /// The C++ name, for messages.
  dosk::StringRef name;
  dosk::StringRef summary;
  /// The width in bits of the integers that stand for the cases.
  unsigned width;
  dosk::ArrayRef<EnumerationCase> cases;
  /// The separator between the keywords of a bit set. 0 for other enumerations, whose cases can't be
  /// combined.
  char separator = 0;

  constexpr bool isBitSet() const { return separator != 0; }
};

/// `EnumerationOf<E>::description` is the table of the enumeration `E`.
template <class E>
struct EnumerationOf;

template <class E>
concept Enumeration = std::is_enum_v<E> && requires {
  EnumerationOf<E>::description;
};

namespace detail {

/// The keyword of a case; empty if there is no such case.
PYXO_EXPORT dosk::StringRef stringifyCase(const EnumerationDescription &enumeration, uint64_t value);
/// The keywords of all bits that are set.
PYXO_EXPORT std::string stringifyBits(const EnumerationDescription &enumeration, uint64_t value);
PYXO_EXPORT std::optional<uint64_t> symbolize(const EnumerationDescription &enumeration,
                                              dosk::StringRef text);
PYXO_EXPORT std::optional<uint64_t> symbolize(const EnumerationDescription &enumeration, uint64_t value);
/// Prints text that `parseEnumeration` can read. Quotes names that are no keywords.
PYXO_EXPORT void printEnumeration(const EnumerationDescription &enumeration, uint64_t value,
                                  dosk::raw_ostream &stream);

/// Reads a keyword or a string; for a bit set, one or more keywords.
PYXO_EXPORT dosk::FailureOr<uint64_t> parseEnumeration(const EnumerationDescription &enumeration,
                                                       AsmParser &parser);
/// Like `parseEnumeration`, but returns an empty `std::optional` if none of the keywords follows.
PYXO_EXPORT dosk::FailureOr<std::optional<uint64_t>> parseOptionalEnumeration(
    const EnumerationDescription &enumeration, AsmParser &parser);
/// Like `parseOptionalEnumeration`, but accepts only keywords, no strings.
PYXO_EXPORT dosk::FailureOr<std::optional<uint64_t>> parseOptionalKeywords(
    const EnumerationDescription &enumeration, AsmParser &parser);

/// Like `parseEnumeration`, but reads only one keyword or string, also for a bit set.
PYXO_EXPORT dosk::ParseResult parseNamedCase(const EnumerationDescription &enumeration, AsmParser &parser,
                                             uint64_t &value);

/// The next two functions convert a case to an integer attribute of the enumeration's width, and back.
PYXO_EXPORT Attribute convertFromEnumeration(const EnumerationDescription &enumeration, PYXOContext *context,
                                             uint64_t value);
PYXO_EXPORT dosk::LogicalResult convertToEnumeration(const EnumerationDescription &enumeration,
                                                     Attribute attribute, EmitErrorFn emitError,
                                                     uint64_t &value);

template <class E>
std::optional<E> toCase(std::optional<uint64_t> value) {
  return value ? std::optional<E>(static_cast<E>(*value)) : std::nullopt;
}
template <class E>
constexpr uint64_t toBits(E value) {
  return static_cast<uint64_t>(static_cast<std::underlying_type_t<E>>(value));
}

}  // namespace detail

/// Whether the argument is one of the cases or, for a bit set, contains only bits of the cases.
template <Enumeration E>
bool isCase(E value) {
  return detail::symbolize(EnumerationOf<E>::description, detail::toBits(value)).has_value();
}

/// Whether the argument, or each element of a list, can be printed as a keyword. An empty bit set can't.
template <class T>
bool hasKeyword(const T &value) {
  if constexpr (Enumeration<T>)
    return detail::toBits(value) || !EnumerationOf<T>::description.isBitSet();
  else if constexpr (requires { value.has_value(); })
    return !value || hasKeyword(*value);
  else
    return std::all_of(value.begin(), value.end(), [](const auto &element) { return hasKeyword(element); });
}

/// An integer attribute of the enumeration's width that contains a case of `E`.
template <class Concrete, class E>
class IntegerEnumAttr : public IntegerAttr {
public:
  using IntegerAttr::IntegerAttr;

  static bool classof(Attribute attribute) {
    if (!isa<IntegerAttr>(attribute))
      return false;
    IntegerAttr integer = cast<IntegerAttr>(attribute);
    const EnumerationDescription &enumeration = EnumerationOf<E>::description;
    return integer.getType().isSignlessInteger(enumeration.width) &&
           detail::symbolize(enumeration, integer.getUInt()).has_value();
  }
  static Concrete castFrom(Attribute attribute) { return Concrete(attribute.getImpl()); }
  static Concrete get(PYXOContext *context, E value) {
    return castFrom(
        detail::convertFromEnumeration(EnumerationOf<E>::description, context, detail::toBits(value)));
  }

  E getValue() const { return static_cast<E>(this->getUInt()); }
};

template <Enumeration E>
struct FieldParser<E, E> {
  template <class ParserT>
  static dosk::FailureOr<E> parse(ParserT &parser) {
    dosk::FailureOr<uint64_t> value = detail::parseEnumeration(EnumerationOf<E>::description, parser);
    if (failed(value))
      return dosk::failure();
    return static_cast<E>(*value);
  }
};
template <Enumeration E>
struct FieldParser<std::optional<E>, std::optional<E>> {
  template <class ParserT>
  static dosk::FailureOr<std::optional<E>> parse(ParserT &parser) {
    dosk::FailureOr<std::optional<uint64_t>> value =
        detail::parseOptionalEnumeration(EnumerationOf<E>::description, parser);
    if (failed(value))
      return dosk::failure();
    return detail::toCase<E>(*value);
  }
};

}  // namespace pyxo
