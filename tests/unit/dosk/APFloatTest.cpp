#include "dosk/APFloat.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>

using namespace dosk;

namespace {

std::string getBits(const APFloat &value) { return value.bitcastToAPInt().toString(false, 16); }

/// Checks that the text of a number reads back as the same bits. For formats of up to 64 bits, also checks
/// the conversion to `double` and back.
void checkRoundTrip(const APFloat &value) {
  if (!value.isFinite())
    return;
  std::string text = value.toText();
  APFloat again(value.getSemantics());
  ASSERT_TRUE(APFloat::fromText(value.getSemantics(), text, again)) << text;
  ASSERT_EQ(getBits(again), getBits(value)) << text;
  ASSERT_NE(text.find('.'), std::string::npos) << text;
  if (value.getSemantics().bits == 80)
    return;
  ASSERT_EQ(getBits(APFloat::fromDouble(value.getSemantics(), value.convertToDouble())), getBits(value))
      << text;
}

}  // namespace

TEST(APFloat, EveryF16AndBF16NumberSurvivesTextAndDouble) {
  for (const fltSemantics *semantics : {&APFloat::semIEEEhalf, &APFloat::semBFloat})
    for (unsigned bits = 0; bits < 1 << 16; ++bits)
      checkRoundTrip(APFloat(*semantics, APInt(16, bits)));
}

TEST(APFloat, RandomNumbersOfWiderFormatsSurviveTextAndDouble) {
  std::mt19937_64 random(5);
  for (int i = 0; i < 20000; ++i) {
    uint64_t words[] = {random(), random()};
    checkRoundTrip(APFloat(APFloat::semIEEEsingle, APInt(32, words)));
    checkRoundTrip(APFloat(APFloat::semIEEEdouble, APInt(64, words)));
    checkRoundTrip(APFloat(APFloat::semX87DoubleExtended, APInt(80, words)));
  }
}

TEST(APFloat, RoundsDoublesToTheNearestHalf) {
  std::mt19937_64 random(6);
  std::uniform_real_distribution<double> exponents(-27, 17);
  for (int i = 0; i < 100000; ++i) {
    double value = std::exp2(exponents(random)) * (random() % 2 ? 1 : -1);
    // Subnormal f16 numbers all have the exponent -14.
    int exponent = std::max(std::ilogb(value), -14);
    double step = std::ldexp(1, exponent - 10);
    // Half of the numbers are the exact middle between two neighbouring f16 numbers, or the next `double`
    // below or above it.
    if (random() % 2) {
      value = (std::trunc(value / step) + std::copysign(0.5, value)) * step;
      value = std::nextafter(value, static_cast<double>(random() % 3) * value);
    }
    // `nearbyint` rounds to the nearest step; in the middle between two steps, to the even one.
    int steps = static_cast<int>(std::nearbyint(std::abs(value) / step));
    int infinity = 31 << 10;
    int bits = std::min(((exponent + 14) << 10) + steps, infinity) | std::signbit(value) << 15;
    ASSERT_EQ(APFloat::fromDouble(APFloat::semIEEEhalf, value).bitcastToAPInt(), APInt(16, bits)) << value;
  }
}

TEST(APFloat, RoundsTextOnlyOnce) {
  struct {
    const fltSemantics &semantics;
    StringRef text, bits;
  } cases[] = {
      // The exact middle between two neighbouring numbers, and texts that differ from the middle by less than
      // a machine number can represent.
      {APFloat::semIEEEhalf, "1.00048828125", "3c00"},
      {APFloat::semIEEEhalf, "1.00048828125000000000000000000000000000000001", "3c01"},
      {APFloat::semIEEEhalf, "1.00146484374999999999999999999999999999999999", "3c01"},
      {APFloat::semBFloat, "1.00390625000000000000000000000000000000000001", "3f81"},
      {APFloat::semIEEEsingle, "1.000000059604644775390625000000000000000000001", "3f800001"},
      {APFloat::semIEEEhalf, "65519.99999999999999999999999999", "7bff"},
      // At the limits of the format, and beyond them.
      {APFloat::semIEEEhalf, "65520.0", "7c00"},
      {APFloat::semIEEEsingle, "-1.0e39", "ff800000"},
      {APFloat::semIEEEdouble, "1.0e400", "7ff0000000000000"},
      {APFloat::semIEEEdouble, "-1.0e-400", "8000000000000000"},
      {APFloat::semX87DoubleExtended, "1.0e5000", "7fff8000000000000000"},
      {APFloat::semX87DoubleExtended, "1.0e-5000", "0"},
      {APFloat::semX87DoubleExtended, "3.6e-4951", "1"},
      {APFloat::semIEEEdouble, "5.0e-324", "1"},
  };
  for (const auto &[semantics, text, bits] : cases) {
    APFloat value(semantics);
    ASSERT_TRUE(APFloat::fromText(semantics, text, value)) << text;
    EXPECT_EQ(getBits(value), bits) << text;
  }
  for (StringRef text : {"", "1.0x", "nan", "inf", "-inf", "infinity", ".", "0x1p3", " 1.0"})
    for (const fltSemantics *semantics : {&APFloat::semIEEEhalf, &APFloat::semIEEEdouble}) {
      APFloat value(*semantics);
      EXPECT_FALSE(APFloat::fromText(*semantics, text, value)) << text;
    }
}

TEST(APFloat, TextIsShortAndHasADecimalPoint) {
  struct {
    double value;
    StringRef text;
  } cases[] = {{1, "1.0"},        {-0.0, "-0.0"}, {0.1, "0.1"},
               {1e30, "1.0e+30"}, {-2.5, "-2.5"}, {5e-324, "5.0e-324"}};
  for (const auto &[value, text] : cases)
    EXPECT_EQ(APFloat(value).toText(), text);
  EXPECT_EQ(APFloat(0.1f).toText(), "0.1");
}

TEST(APFloat, ComparesAsNumbersAndAsBits) {
  constexpr double nan = std::numeric_limits<double>::quiet_NaN();
  EXPECT_EQ(APFloat(0.0).compare(APFloat(-0.0)), std::partial_ordering::equivalent);
  EXPECT_FALSE(APFloat(0.0).bitwiseIsEqual(APFloat(-0.0)));
  EXPECT_EQ(APFloat(nan).compare(APFloat(nan)), std::partial_ordering::unordered);
  EXPECT_TRUE(APFloat(nan).bitwiseIsEqual(APFloat(nan)));
  EXPECT_EQ(APFloat(-INFINITY).compare(APFloat(1.0)), std::partial_ordering::less);
  EXPECT_FALSE(APFloat(1.0).bitwiseIsEqual(APFloat(1.0f))) << "different formats are never equal";
  APFloat signalling(APFloat::semIEEEdouble, APInt(64, 0x7FF0000000000001));
  EXPECT_TRUE(signalling.convert(APFloat::semIEEEdouble).bitwiseIsEqual(signalling));
}

/// Some 80-bit patterns represent no number. They are treated as NaN, because they would read back as other
/// bits if they were printed as numbers.
TEST(APFloat, InvalidExtendedBitsAreNaN) {
  struct {
    uint16_t high;
    uint64_t low;
    bool isNaN, isInfinity;
  } cases[] = {{0x7FFF, 1ull << 63, false, true},  {0x7FFF, 3ull << 62, true, false},
               {0x7FFF, 0, true, false},           {0x3FFF, 0, true, false},
               {0x3FFF, 1ull << 63, false, false}, {0, 1ull << 62, false, false}};
  for (const auto &[high, low, isNaN, isInfinity] : cases) {
    uint64_t words[] = {low, high};
    APFloat value(APFloat::semX87DoubleExtended, APInt(80, words));
    EXPECT_EQ(value.isNaN(), isNaN) << getBits(value);
    EXPECT_EQ(value.isInfinity(), isInfinity) << getBits(value);
    EXPECT_EQ(value.bitcastToAPInt(), APInt(80, words));
  }
}
