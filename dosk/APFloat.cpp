#include "dosk/APFloat.h"

#include <locale.h>

#include <bit>
#include <cfenv>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>

// `long double` is the 80-bit format, which holds every number of the smaller formats exactly.

namespace dosk {

const fltSemantics APFloatBase::semIEEEhalf = {16, 5, 10, false};
const fltSemantics APFloatBase::semBFloat = {16, 8, 7, false};
const fltSemantics APFloatBase::semIEEEsingle = {32, 8, 23, false};
const fltSemantics APFloatBase::semIEEEdouble = {64, 11, 52, false};
const fltSemantics APFloatBase::semX87DoubleExtended = {80, 15, 63, true};

APFloat::APFloat(float value) : semantics(&semIEEEsingle), low(std::bit_cast<uint32_t>(value)) {}
APFloat::APFloat(double value) : semantics(&semIEEEdouble), low(std::bit_cast<uint64_t>(value)) {}

APFloat::APFloat(const fltSemantics &semantics, const APInt &bits) : semantics(&semantics) {
  APInt fitting = bits.zextOrTrunc(semantics.bits);
  ArrayRef<uint64_t> words = fitting.getRawData();
  low = words[0];
  high = words.size() > 1 ? static_cast<uint16_t>(words[1]) : 0;
}

APInt APFloat::bitcastToAPInt() const {
  uint64_t words[] = {low, high};
  return APInt(semantics->bits, words);
}

double APFloat::convertToDouble() const {
  return semantics == &semIEEEdouble ? std::bit_cast<double>(low) : static_cast<double>(toNative());
}
float APFloat::convertToFloat() const {
  return semantics == &semIEEEsingle ? std::bit_cast<float>(static_cast<uint32_t>(low))
                                     : static_cast<float>(toNative());
}

bool APFloat::isNegative() const {
  return semantics->bits == 80 ? high >> 15 : low >> (semantics->bits - 1) & 1;
}

namespace {

uint64_t getExponent(const fltSemantics &semantics, uint64_t low, uint16_t high) {
  uint64_t mask = (uint64_t(1) << semantics.exponentBits) - 1;
  return (semantics.bits == 80 ? high : low >> semantics.fractionBits) & mask;
}
uint64_t getFraction(const fltSemantics &semantics, uint64_t low) {
  return low & ((uint64_t(1) << semantics.fractionBits) - 1);
}

}  // namespace

bool APFloat::isNaN() const {
  uint64_t exponent = getExponent(*semantics, low, high);
  bool hasOne = exponent != 0;
  if (semantics->hasExplicitOne && hasOne != (low >> 63 != 0))
    return true;
  return exponent + 1 == uint64_t(1) << semantics->exponentBits && getFraction(*semantics, low) != 0;
}
bool APFloat::isInfinity() const {
  return !isNaN() && getExponent(*semantics, low, high) + 1 == uint64_t(1) << semantics->exponentBits;
}

long double APFloat::toNative() const {
  switch (semantics->bits) {
  case 32:
    return std::bit_cast<float>(static_cast<uint32_t>(low));
  case 64:
    return std::bit_cast<double>(low);
  case 80: {
    long double value = 0;
    std::memcpy(&value, &low, 8);
    std::memcpy(reinterpret_cast<char *>(&value) + 8, &high, 2);
    return value;
  }
  default:
    break;
  }
  int64_t exponent = static_cast<int64_t>(getExponent(*semantics, low, high));
  int64_t bias = (int64_t(1) << (semantics->exponentBits - 1)) - 1;
  uint64_t fraction = getFraction(*semantics, low);
  long double magnitude;
  if (isNaN())
    magnitude = std::nan("");
  else if (isInfinity())
    magnitude = INFINITY;
  else if (exponent == 0)
    magnitude =
        std::ldexp(static_cast<long double>(fraction), static_cast<int>(1 - bias - semantics->fractionBits));
  else
    magnitude = std::ldexp(static_cast<long double>(fraction | uint64_t(1) << semantics->fractionBits),
                           static_cast<int>(exponent - bias - semantics->fractionBits));
  return std::copysign(magnitude, isNegative() ? -1.0L : 1.0L);
}

APFloat APFloat::fromNative(const fltSemantics &semantics, long double value) {
  APFloat result(semantics);
  switch (semantics.bits) {
  case 32:
    return APFloat(static_cast<float>(value));
  case 64:
    return APFloat(static_cast<double>(value));
  case 80:
    std::memcpy(&result.low, &value, 8);
    std::memcpy(&result.high, reinterpret_cast<const char *>(&value) + 8, 2);
    return result;
  default:
    break;
  }
  uint64_t sign = std::signbit(value) ? uint64_t(1) << (semantics.bits - 1) : 0;
  uint64_t infinity = ((uint64_t(1) << semantics.exponentBits) - 1) << semantics.fractionBits;
  long double magnitude = std::fabs(value);
  if (std::isnan(value)) {
    result.low = sign | infinity | uint64_t(1) << (semantics.fractionBits - 1);
    return result;
  }
  if (std::isinf(value) || magnitude == 0) {
    result.low = sign | (magnitude == 0 ? 0 : infinity);
    return result;
  }
  int bias = (1 << (semantics.exponentBits - 1)) - 1;
  int exponent = std::max(std::ilogb(magnitude), 1 - bias);
  // The number as a multiple of the smallest step that the format has at this exponent. `llrint` rounds a
  // half to the even neighbour, which is the default.
  auto units = static_cast<uint64_t>(
      std::llrint(std::ldexp(magnitude, static_cast<int>(semantics.fractionBits) - exponent)));
  // Adds the exponent and `units`. The leading 1 bit of a normal number in `units` adds 1 to the exponent, so
  // 1 is subtracted first. If `units` was rounded up to the next power of two, it correctly adds 2.
  uint64_t bits = (static_cast<uint64_t>(exponent + bias - 1) << semantics.fractionBits) + units;
  result.low = sign | std::min(bits, infinity);
  return result;
}

namespace {

/// Reads a number independently of the locale that the process has set.
long double readInPlainLocale(const std::string &text) {
  static const locale_t plainLocale = newlocale(LC_ALL_MASK, "C", nullptr);
  return strtold_l(text.c_str(), nullptr, plainLocale);
}

/// Truncates the number. If this loses any bits, sets the last bit. The result can then be rounded correctly
/// to every format that is at least two bits shorter.
long double readForRounding(const std::string &text) {
  const int rounding = std::fegetround();
  std::fesetround(FE_TOWARDZERO);
  std::feclearexcept(FE_INEXACT);
  long double value = readInPlainLocale(text);
  const bool isExact = !std::fetestexcept(FE_INEXACT);
  std::fesetround(rounding);
  if (!isExact)
    reinterpret_cast<unsigned char &>(value) |= 1;
  return value;
}

/// Reads a decimal number in a format that C++ has a type for. Returns false for any other text.
template <class Native>
bool readNative(StringRef text, Native &value) {
  // `from_chars` would also accept "inf" and "nan".
  if (text.find_first_not_of("0123456789.eE+-") != StringRef::npos)
    return false;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (end != text.data() + text.size() || error == std::errc::invalid_argument)
    return false;
  // `from_chars` doesn't say whether the number is too large or too small; `strtold` gives infinity or zero.
  if (error == std::errc::result_out_of_range)
    value = static_cast<Native>(readInPlainLocale(text));
  return true;
}

}  // namespace

bool APFloat::fromText(const fltSemantics &semantics, StringRef text, APFloat &value) {
  if (semantics.bits == 80) {
    long double number;
    if (!readNative(text, number))
      return false;
    value = fromNative(semantics, number);
    return true;
  }
  if (semantics.bits == 32) {
    float number;
    if (!readNative(text, number))
      return false;
    value = APFloat(number);
    return true;
  }
  double number;
  if (!readNative(text, number))
    return false;
  value = fromDouble(semantics, number);
  if (semantics.bits == 64 || number == 0)
    return true;
  // The number was rounded twice: to a double, then to the format. The result can only be wrong if the double
  // is exactly in the middle between two numbers of the format.
  if (fromDouble(semantics, std::nextafter(number, -INFINITY)) !=
      fromDouble(semantics, std::nextafter(number, INFINITY)))
    value = fromNative(semantics, readForRounding(text));
  return true;
}

std::string APFloat::toText() const {
  char digits[128];
  char *end = digits;
  switch (semantics->bits) {
  case 32:
    end = std::to_chars(digits, digits + sizeof digits, convertToFloat()).ptr;
    break;
  case 64:
    end = std::to_chars(digits, digits + sizeof digits, convertToDouble()).ptr;
    break;
  case 80:
    end = std::to_chars(digits, digits + sizeof digits, toNative()).ptr;
    break;
  default:
    // C++ has no type for this format: tries more digits until the text gives the same bits.
    for (int precision = 1; precision <= 9; ++precision) {
      end = std::to_chars(digits, digits + sizeof digits, convertToDouble(), std::chars_format::general,
                          precision)
                .ptr;
      APFloat again(*semantics);
      if (fromText(*semantics, StringRef(digits, static_cast<size_t>(end - digits)), again) && again == *this)
        break;
    }
  }
  std::string text(digits, end);
  if (text.find('.') == std::string::npos) {
    size_t exponent = text.find('e');
    text.insert(exponent == std::string::npos ? text.size() : exponent, ".0");
  }
  return text;
}

}  // namespace dosk
