/*
 * Does arithmetic, comparison, resizing and text conversion on integers held as 64-bit words,
 * lowest word first. Bits of the top word above the width stay zero: comparing and counting bits
 * read whole words, so operations that can set such bits clear them before they return. Carries
 * pass between words in a 128-bit number. Negation and the saturating sums build on complement and
 * wrapping addition, and the text functions work on groups of digits that fit into one word.
 */
#include "dosk/APInt.h"

#include <algorithm>
#include <bit>
#include <charconv>

namespace dosk {

void APInt::allocateWords(uint64_t lowest, bool isSigned) {
  words = new uint64_t[getNumWords()];
  words[0] = lowest;
  std::fill(words + 1, words + getNumWords(),
            isSigned && static_cast<int64_t>(lowest) < 0 ? ~uint64_t(0) : 0);
  clearUnusedBits();
}

// On entry `words` still holds the pointer of `other`, so it must be replaced, or both objects
// would delete the same array.
void APInt::copyWords(const APInt &other) {
  words = new uint64_t[getNumWords()];
  std::copy_n(other.words, getNumWords(), words);
}

// The delegated constructor has already allocated the words and zeroed the missing ones. Surplus
// words are dropped.
APInt::APInt(unsigned width, ArrayRef<uint64_t> given) : APInt(width, given.empty() ? 0 : given[0]) {
  std::copy_n(given.begin(), std::min<size_t>(given.size(), getNumWords()), getWords());
  clearUnusedBits();
}

APInt APInt::getMaxValue(unsigned width) { return ~APInt(width, 0); }
APInt APInt::getSignedMinValue(unsigned width) {
  APInt value(width, 0);
  if (width)
    value.getWords()[(width - 1) / 64] = uint64_t(1) << ((width - 1) % 64);
  return value;
}
APInt APInt::getSignedMaxValue(unsigned width) { return ~getSignedMinValue(width); }

namespace {

/// The number of digits that always fit into a word.
unsigned getDigitsOfWord(unsigned radix) { return radix == 16 ? 15 : 19; }

// The result must fit into 64 bits: 10^19 and 16^15 do, but 16^16 would wrap to 0.
uint64_t raise(unsigned radix, size_t exponent) {
  uint64_t power = 1;
  while (exponent--)
    power *= radix;
  return power;
}

}  // namespace

bool APInt::fromText(StringRef text, unsigned radix, bool isSigned, APInt &value) {
  bool isNegative = isSigned && text.consume_front("-");
  // The time for reading grows with the square of the length, so the length is limited. Attributes need
  // numbers of up to 65,536 bits, which have at most this many digits.
  constexpr size_t mostDigits = 19729;
  if (text.empty() || text.size() > mostDigits)
    return false;

  std::vector<uint64_t> magnitude = {0};
  while (!text.empty()) {
    StringRef digits = text.take_front(getDigitsOfWord(radix));
    text.remove_prefix(digits.size());
    uint64_t number;
    auto [end, error] =
        std::from_chars(digits.data(), digits.data() + digits.size(), number, static_cast<int>(radix));
    if (error != std::errc() || end != digits.data() + digits.size())
      return false;
    // The last group may be shorter, so the scale follows its length: 23 decimal digits are read
    // as 19 and then 4, with a scale of 10^4.
    uint64_t scale = raise(radix, digits.size());
    unsigned __int128 carry = number;
    for (uint64_t &part : magnitude) {
      carry += static_cast<unsigned __int128>(part) * scale;
      part = static_cast<uint64_t>(carry);
      carry >>= 64;
    }
    if (carry)
      magnitude.push_back(static_cast<uint64_t>(carry));
  }
  // The extra bit keeps the top bit zero, so that a large magnitude isn't taken for a negative
  // number.
  APInt wide(static_cast<unsigned>(magnitude.size() * 64 + 1), magnitude);
  if (isNegative)
    wide = -wide;
  // For example, a signed "-8" gets 4 bits and "8" gets 5. An unsigned "0" has no active bits,
  // hence the minimum of 1.
  value = wide.zextOrTrunc(std::max(1u, isSigned ? wide.getSignificantBits() : wide.getActiveBits()));
  return true;
}

unsigned APInt::getActiveBits() const {
  ArrayRef<uint64_t> data = getRawData();
  for (size_t i = data.size(); i-- > 0;)
    if (data[i])
      return static_cast<unsigned>(i * 64 + 64 - static_cast<size_t>(std::countl_zero(data[i])));
  return 0;
}

// The complement turns the leading ones of a negative number into zeros: -8 becomes 7, which has 3
// active bits, and the sign makes 4.
unsigned APInt::getSignificantBits() const { return (isNegative() ? ~*this : *this).getActiveBits() + 1; }

int64_t APInt::getSExtValue() const {
  if (width == 0 || width >= 64)
    return static_cast<int64_t>(getRawData()[0]);
  return static_cast<int64_t>(word << (64 - width)) >> (64 - width);
}

APInt APInt::withWidth(unsigned newWidth, bool copySign) const {
  if (newWidth <= 64 && isSingleWord())
    return APInt(newWidth, copySign ? static_cast<uint64_t>(getSExtValue()) : word);
  APInt result(newWidth, getRawData());
  if (copySign && isNegative() && newWidth > width) {
    uint64_t *data = result.getWords();
    // Sets the ones above the old sign bit. From 70 to 130 bits, word 1 is filled from bit 6
    // upwards, and word 2 entirely.
    if (width % 64)
      data[width / 64] |= ~uint64_t(0) << (width % 64);
    std::fill(data + (width + 63) / 64, data + result.getNumWords(), ~uint64_t(0));
    result.clearUnusedBits();
  }
  return result;
}

APInt APInt::operator+(const APInt &other) const {
  APInt sum = *this;
  uint64_t *data = sum.getWords();
  ArrayRef<uint64_t> added = other.getRawData();
  unsigned __int128 carry = 0;
  for (size_t i = 0; i < std::min(sum.getRawData().size(), added.size()); ++i) {
    carry += static_cast<unsigned __int128>(data[i]) + added[i];
    data[i] = static_cast<uint64_t>(carry);
    carry >>= 64;
  }
  sum.clearUnusedBits();
  return sum;
}

APInt APInt::operator*(const APInt &other) const {
  APInt product(width, 0);
  uint64_t *data = product.getWords();
  ArrayRef<uint64_t> left = getRawData();
  ArrayRef<uint64_t> right = other.getRawData();
  for (size_t i = 0; i < left.size(); ++i) {
    unsigned __int128 carry = 0;
    for (size_t j = 0; i + j < left.size() && j < right.size(); ++j) {
      // This can't overflow: the largest product plus two full words is exactly 2^128 - 1.
      carry += static_cast<unsigned __int128>(left[i]) * right[j] + data[i + j];
      data[i + j] = static_cast<uint64_t>(carry);
      carry >>= 64;
    }
  }
  product.clearUnusedBits();
  return product;
}

APInt APInt::operator~() const {
  APInt result = *this;
  uint64_t *data = result.getWords();
  for (size_t i = 0; i < result.getRawData().size(); ++i)
    data[i] = ~data[i];
  result.clearUnusedBits();
  return result;
}

APInt APInt::uadd_sat(const APInt &other) const {
  APInt sum = *this + other;
  // A wrapped sum is smaller than either operand: with 8 bits, 200 + 100 gives 44, so the result
  // is 255.
  return sum.ult(*this) ? getMaxValue(width) : sum;
}

APInt APInt::sadd_sat(const APInt &other) const {
  APInt sum = *this + other;
  // Only operands of the same sign can overflow, and then the sign of the sum flips: with 8 bits,
  // 100 + 100 reads as -56 and becomes 127.
  if (isNegative() != other.isNegative() || sum.isNegative() == isNegative())
    return sum;
  return isNegative() ? getSignedMinValue(width) : getSignedMaxValue(width);
}

bool APInt::ult(const APInt &other) const {
  ArrayRef<uint64_t> left = getRawData();
  ArrayRef<uint64_t> right = other.getRawData();
  for (size_t i = std::min(left.size(), right.size()); i-- > 0;)
    if (left[i] != right[i])
      return left[i] < right[i];
  return false;
}

std::string APInt::toString(bool isSigned, unsigned radix) const {
  bool isNegativeNumber = isSigned && isNegative();
  // The smallest signed number is its own negation, but its bits read as unsigned are the right
  // magnitude.
  APInt magnitude = isNegativeNumber ? -*this : *this;
  const unsigned groupSize = getDigitsOfWord(radix);
  const uint64_t scale = raise(radix, groupSize);
  // Groups of digits are computed from the lowest to the highest, so the text is built backwards.
  std::string reversed;
  uint64_t *data = magnitude.getWords();
  do {
    unsigned __int128 rest = 0;
    for (size_t i = magnitude.getRawData().size(); i-- > 0;) {
      rest = rest << 64 | data[i];
      // `rest` is below `scale`, so the quotient fits into one word.
      data[i] = static_cast<uint64_t>(rest / scale);
      rest %= scale;
    }
    char digits[20];
    char *end =
        std::to_chars(digits, std::end(digits), static_cast<uint64_t>(rest), static_cast<int>(radix)).ptr;
    reversed.append(std::make_reverse_iterator(end), std::make_reverse_iterator(digits));
    // Lower groups need their leading zeros: 10^19 + 5 yields "5", then 18 zeros, then "1", before
    // the text is reversed.
    if (!magnitude.isZero())
      reversed.append(groupSize - static_cast<size_t>(end - digits), '0');
  } while (!magnitude.isZero());
  if (isNegativeNumber)
    reversed += '-';
  return std::string(reversed.rbegin(), reversed.rend());
}

}  // namespace dosk
