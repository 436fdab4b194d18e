/*
 * Checks `APInt` against the 128-bit integers of the compiler. The helpers convert between the two
 * and reduce machine results to the tested width, and `checkArithmetic` uses them to compare the
 * operations for one pair of values. One test feeds it all pairs of a few tiny widths, another
 * random pairs around the borders of 32, 64 and 128 bits. The remaining tests use fixed examples,
 * since their numbers or widths can exceed what the machine integers hold.
 */
#include "dosk/APInt.h"

#include <gtest/gtest.h>

#include <random>

using namespace dosk;

namespace {

using Wide = __int128;
using UnsignedWide = unsigned __int128;

// Keeps the lowest `width` bits: 300 cut to 8 bits is 44. Width 128 is a separate case, because a
// shift by the full size of the type is undefined.
UnsignedWide cut(UnsignedWide value, unsigned width) {
  return width == 128 ? value : value & ((UnsignedWide(1) << width) - 1);
}
// Moves the sign bit to the top, then shifts back arithmetically, which fills the upper bits with
// copies of it: 31 in 5 bits becomes -1. The width must be from 1 to 128.
Wide extendSign(UnsignedWide value, unsigned width) {
  return static_cast<Wide>(value << (128 - width)) >> (128 - width);
}
// Passes two words, the low one first, even if the width needs only one.
APInt makeInteger(unsigned width, UnsignedWide value) {
  return APInt(width, ArrayRef<uint64_t>{static_cast<uint64_t>(value), static_cast<uint64_t>(value >> 64)});
}
UnsignedWide read(const APInt &value) {
  ArrayRef<uint64_t> words = value.getRawData();
  return (words.size() > 1 ? UnsignedWide(words[1]) << 64 : 0) | words[0];
}

/// Compares every operation on two integers of a width with the same operation on machine integers.
void checkArithmetic(unsigned width, UnsignedWide left, UnsignedWide right) {
  SCOPED_TRACE(testing::Message() << "width " << width << ", low words " << static_cast<uint64_t>(left)
                                  << " and " << static_cast<uint64_t>(right));
  APInt a = makeInteger(width, left);
  APInt b = makeInteger(width, right);
  Wide signedLeft = extendSign(left, width), signedRight = extendSign(right, width);
  UnsignedWide most = cut(~UnsignedWide(0), width);

  ASSERT_TRUE(read(a) == left);
  // The machine integers wrap at 128 bits, which doesn't affect the lower bits of sums,
  // differences and products. Cutting them therefore gives the result for any smaller width.
  EXPECT_TRUE(read(a + b) == cut(left + right, width));
  EXPECT_TRUE(read(a - b) == cut(left - right, width));
  EXPECT_TRUE(read(a * b) == cut(left * right, width));
  EXPECT_TRUE(read(-a) == cut(-left, width));
  EXPECT_EQ(a == b, left == right);
  EXPECT_EQ(a.ult(b), left < right);
  EXPECT_EQ(a.slt(b), signedLeft < signedRight);
  EXPECT_EQ(a.isNegative(), signedLeft < 0);
  EXPECT_EQ(a.isStrictlyPositive(), signedLeft > 0);
  EXPECT_EQ(a.isZero(), left == 0);
  // Tests for overflow without computing the sum, which could itself wrap at width 128. With 5
  // bits, 20 + 15 gives 31, because 20 > 31 - 15.
  EXPECT_TRUE(read(a.uadd_sat(b)) == (left > most - right ? most : left + right));
  // At width 128 the signed sum could overflow the machine type, which is undefined.
  if (width < 128) {
    Wide highest = static_cast<Wide>(most >> 1), sum = signedLeft + signedRight;
    // With 5 bits, the bounds are 15 and -16, so 10 + 10 gives 15.
    Wide bounded = sum > highest ? highest : sum < -highest - 1 ? -highest - 1 : sum;
    EXPECT_TRUE(read(a.sadd_sat(b)) == cut(static_cast<UnsignedWide>(bounded), width));
  }
  for (unsigned newWidth : {1u, 5u, 64u, 65u, 128u}) {
    EXPECT_TRUE(read(a.zextOrTrunc(newWidth)) == cut(left, newWidth));
    EXPECT_TRUE(read(a.sextOrTrunc(newWidth)) == cut(static_cast<UnsignedWide>(signedLeft), newWidth));
  }
  // For widths above 64, both getters are expected to return the low 64 bits.
  EXPECT_EQ(a.getZExtValue(), static_cast<uint64_t>(left));
  EXPECT_EQ(a.getSExtValue(), static_cast<int64_t>(signedLeft));

  for (bool isSigned : {false, true}) {
    for (unsigned radix : {10u, 16u}) {
      APInt again;
      std::string text = a.toString(isSigned, radix);
      ASSERT_TRUE(APInt::fromText(text, radix, isSigned, again)) << text;
      // `fromText` chooses the width itself. The result must not be wider than the original, and
      // extending it again must restore the same bits.
      EXPECT_LE(again.getBitWidth(), width) << text;
      EXPECT_EQ(isSigned ? again.sextOrTrunc(width) : again.zextOrTrunc(width), a) << text;
    }
  }
}

}  // namespace

TEST(APInt, AgreesWithTheMachineOnEverySmallValue) {
  for (unsigned width : {1u, 2u, 5u})
    for (unsigned left = 0; left < 1u << width; ++left)
      for (unsigned right = 0; right < 1u << width; ++right)
        checkArithmetic(width, left, right);
}

TEST(APInt, AgreesWithTheMachineOnWideValues) {
  std::mt19937_64 random(11);
  auto draw = [&](unsigned width) {
    UnsignedWide value = UnsignedWide(random()) << 64 | random();
    // Long runs of equal bits reveal faults in carries and at the borders between words.
    return cut(random() % 2 ? value : extendSign(value >> random() % 128, 1 + random() % 128), width);
  };
  // Stops after the first round with a failure, so that one fault doesn't produce thousands of
  // messages.
  for (int i = 0; i < 500 && !testing::Test::HasFailure(); ++i)
    for (unsigned width : {31u, 32u, 63u, 64u, 65u, 100u, 127u, 128u})
      checkArithmetic(width, draw(width), draw(width));
}

TEST(APInt, ReadsAndWritesNumbersOfAnyLength) {
  const std::string digits =
      "123456789012345678900000000000000000000000000000000000000000000000000000000000000000001";
  APInt value;
  ASSERT_TRUE(APInt::fromText(digits, 10, false, value));
  EXPECT_EQ(value.toString(false), digits);
  ASSERT_TRUE(APInt::fromText("-" + digits, 10, true, value));
  EXPECT_EQ(value.toString(true), "-" + digits);
  ASSERT_TRUE(APInt::fromText("fedcba98765432100000000000000000ABCDEF", 16, false, value));
  EXPECT_EQ(value.toString(false, 16), "fedcba98765432100000000000000000abcdef");

  // The width is the smallest that holds the value: 255 takes 8 bits unsigned but 9 signed, while
  // -128 still fits into 8. Leading zeros don't count, and zero takes one bit.
  struct {
    StringRef text;
    unsigned radix;
    bool isSigned;
    unsigned width;
  } widths[] = {{"0", 10, false, 1},   {"0", 10, true, 1},    {"255", 10, false, 8}, {"255", 10, true, 9},
                {"-128", 10, true, 8}, {"-129", 10, true, 9}, {"00ff", 16, false, 8}};
  for (const auto &[text, radix, isSigned, width] : widths) {
    ASSERT_TRUE(APInt::fromText(text, radix, isSigned, value)) << text;
    EXPECT_EQ(value.getBitWidth(), width) << text;
  }
  for (StringRef text : {"", "-", "1a", "+1", " 1", "1 ", "--1", "1-1", "0x1", "12345678901234567890-1"})
    EXPECT_FALSE(APInt::fromText(text, 10, true, value)) << text;
  EXPECT_FALSE(APInt::fromText("-1", 10, false, value));
  EXPECT_FALSE(APInt::fromText(std::string(1000000, '9'), 10, false, value))
      << "very long input is refused, because it would take hours";
}

TEST(APInt, SurvivesCopiesAndMovesBetweenWidths) {
  // 200 bits need several words and 8 bits only one, so the assignments below change the size of
  // the storage in both directions. 300 is cut to 300 - 256 = 44.
  APInt wide(200, -5, true), narrow(8, 300);
  EXPECT_EQ(narrow.getZExtValue(), 44u);
  APInt copy = wide;
  copy = narrow;
  narrow = std::move(wide);
  EXPECT_EQ(copy, APInt(8, 44));
  EXPECT_EQ(narrow.toString(true), "-5");
  // Assigning an object to itself must keep its value, here one of several words.
  narrow = *&narrow;
  EXPECT_EQ(narrow.getSExtValue(), -5);
  // The limit applies to the unsigned value, and -5 in 200 bits is then far above 10.
  EXPECT_EQ(narrow.getLimitedValue(10), 10u);
  // -5 is 1011 in four bits, including the sign.
  EXPECT_EQ(narrow.getSignificantBits(), 4u);
  EXPECT_NE(APInt(8, 1), APInt(9, 1));
}
