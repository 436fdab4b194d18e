#pragma once

#include <compare>
#include <cstdint>
#include <string>

#include "dosk/APInt.h"

namespace dosk {

/// A floating-point format. Two formats are the same if their descriptions have the same address.
struct fltSemantics {
  unsigned bits;
  unsigned exponentBits;
  /// The length of the fraction without its leading 1 bit, which only the 80-bit format stores.
  unsigned fractionBits;
  bool hasExplicitOne;
};

struct DOSK_EXPORT APFloatBase {
  static const fltSemantics semIEEEhalf;
  static const fltSemantics semBFloat;
  static const fltSemantics semIEEEsingle;
  static const fltSemantics semIEEEdouble;
  static const fltSemantics semX87DoubleExtended;
};

/// A floating-point number in one of five formats, kept as its bits.
class DOSK_EXPORT APFloat : public APFloatBase {
public:
  /// A double-precision zero.
  APFloat() : semantics(&semIEEEdouble) {}
  explicit APFloat(float value);
  explicit APFloat(double value);
  /// Positive zero.
  explicit APFloat(const fltSemantics &semantics) : semantics(&semantics) {}
  APFloat(const fltSemantics &semantics, const APInt &bits);
  /// Rounds to the nearest number of the format.
  static APFloat fromDouble(const fltSemantics &semantics, double value) {
    return APFloat(value).convert(semantics);
  }
  /// Reads a decimal number and rounds it once. Returns false if the text is anything else.
  static bool fromText(const fltSemantics &semantics, StringRef text, APFloat &value);

  const fltSemantics &getSemantics() const { return *semantics; }
  APInt bitcastToAPInt() const;
  /// Keeps every bit of a double, also those of a signalling NaN.
  double convertToDouble() const;
  float convertToFloat() const;
  /// Rounds to the nearest number of another format.
  APFloat convert(const fltSemantics &target) const {
    return &target == semantics ? *this : fromNative(target, toNative());
  }

  /// Also true for the bit patterns of the 80-bit format that have no meaning.
  bool isNaN() const;
  bool isInfinity() const;
  bool isFinite() const { return !isNaN() && !isInfinity(); }
  bool isNegative() const;

  /// The shortest decimal text that reads back as the same number. It always has a point, so that it can't be
  /// read as an integer. Only for finite numbers.
  std::string toText() const;

  /// Compares the numbers: both zeros are equal, and a NaN is unordered with everything.
  std::partial_ordering compare(const APFloat &other) const { return toNative() <=> other.toNative(); }
  bool bitwiseIsEqual(const APFloat &other) const {
    return semantics == other.semantics && low == other.low && high == other.high;
  }
  friend bool operator==(const APFloat &left, const APFloat &right) { return left.bitwiseIsEqual(right); }
  friend hash_code hash_value(const APFloat &value) {
    return hash_combine(static_cast<const void *>(value.semantics), value.low, value.high);
  }

private:
  static APFloat fromNative(const fltSemantics &semantics, long double value);
  long double toNative() const;

  const fltSemantics *semantics;
  uint64_t low = 0;
  uint16_t high = 0;
};

}  // namespace dosk
