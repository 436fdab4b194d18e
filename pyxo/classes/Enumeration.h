#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>

#include "dosk/Stream.h"
#include "pyxo/ir/UniquedHandle.h"
#include "pyxo/text/FieldParser.h"

// Enumerations that IR can hold. Their cases stand in tables; what turns them into words and numbers stands
// here, once.

namespace pyxo {

struct EnumerationCase {
  dosk::StringRef keyword;
  uint64_t value;
};

struct EnumerationDescription {
  /// Its C++ name, as messages quote it.
  dosk::StringRef name;
  dosk::StringRef summary;
  /// Of its integer.
  unsigned width;
  dosk::ArrayRef<EnumerationCase> cases;
  /// What stands between the keywords of a set; values of other enumerations are one case each.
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

/// The keyword of a case, or nothing.
PYXO_EXPORT dosk::StringRef stringifyCase(const EnumerationDescription &enumeration, uint64_t value);
/// The keywords of the bits that are set.
PYXO_EXPORT std::string stringifyBits(const EnumerationDescription &enumeration, uint64_t value);
PYXO_EXPORT std::optional<uint64_t> symbolize(const EnumerationDescription &enumeration,
                                              dosk::StringRef text);
PYXO_EXPORT std::optional<uint64_t> symbolize(const EnumerationDescription &enumeration, uint64_t value);
/// Writes it as it reads back: keywords that are no words in quotes.
PYXO_EXPORT void printEnumeration(const EnumerationDescription &enumeration, uint64_t value,
                                  dosk::raw_ostream &stream);

/// A keyword or a string; for a set one or more keywords.
PYXO_EXPORT dosk::FailureOr<uint64_t> parseEnumeration(const EnumerationDescription &enumeration,
                                                       AsmParser &parser);
/// Nothing, unless one of the keywords follows.
PYXO_EXPORT dosk::FailureOr<std::optional<uint64_t>> parseOptionalEnumeration(
    const EnumerationDescription &enumeration, AsmParser &parser);
/// The same without strings.
PYXO_EXPORT dosk::FailureOr<std::optional<uint64_t>> parseOptionalKeywords(
    const EnumerationDescription &enumeration, AsmParser &parser);

/// A keyword or a string; what it could have been stands in the message.
PYXO_EXPORT dosk::ParseResult parseNamedCase(const EnumerationDescription &enumeration, AsmParser &parser,
                                             uint64_t &value);

/// The value as an integer attribute of the enumeration's width, and back.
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

/// Whether the value is one of the cases, or a set that holds no other bits.
template <Enumeration E>
bool isCase(E value) {
  return detail::symbolize(EnumerationOf<E>::description, detail::toBits(value)).has_value();
}

/// Whether text can say the value, or each of several: an empty set has no keyword.
template <class T>
bool hasKeyword(const T &value) {
  if constexpr (Enumeration<T>)
    return detail::toBits(value) || !EnumerationOf<T>::description.isBitSet();
  else if constexpr (requires { value.has_value(); })
    return !value || hasKeyword(*value);
  else
    return std::all_of(value.begin(), value.end(), [](const auto &element) { return hasKeyword(element); });
}

/// The view of integer attributes of one width that hold a case of the enumeration `E`.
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
