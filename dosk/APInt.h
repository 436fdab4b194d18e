#pragma once

#include <cstdint>
#include <string>

#include "dosk/ArrayRef.h"
#include "dosk/Hashing.h"

namespace dosk {

/// An integer whose width is chosen at run time. It is neither signed nor unsigned: each operation says how
/// it reads the bits. Arithmetic wraps around. Numbers of up to 64 bits are stored in the object itself.
class DOSK_EXPORT APInt {
public:
  APInt() : APInt(1, 0) {}
  /// Truncates `value` to the width, or extends it: with its sign bit if `isSigned`, else with zeros.
  APInt(unsigned width, uint64_t value, bool isSigned = false) : width(width), word(value) {
    if (isSingleWord())
      clearUnusedBits();
    else
      allocateWords(value, isSigned);
  }
  /// `words` begins with the lowest word. Missing words are zero.
  APInt(unsigned width, ArrayRef<uint64_t> words);
  APInt(const APInt &other) : width(other.width), word(other.word) {
    if (!isSingleWord())
      copyWords(other);
  }
  APInt(APInt &&other) noexcept : width(other.width), word(other.word) {
    other.width = 0;
    other.word = 0;
  }
  APInt &operator=(const APInt &other) { return *this = APInt(other); }
  APInt &operator=(APInt &&other) noexcept {
    std::swap(width, other.width);
    std::swap(word, other.word);
    return *this;
  }
  ~APInt() {
    if (!isSingleWord())
      delete[] words;
  }

  static APInt getMaxValue(unsigned width);
  static APInt getSignedMaxValue(unsigned width);
  static APInt getSignedMinValue(unsigned width);
  /// Reads a number of radix 10 or 16, which may begin with "-" if `isSigned`. `value` gets the smallest
  /// width that can hold the number, at least 1. If `isSigned`, this includes a sign bit. Returns false if
  /// the text is not such a number, or is very long.
  static bool fromText(StringRef text, unsigned radix, bool isSigned, APInt &value);

  unsigned getBitWidth() const { return width; }
  unsigned getNumWords() const { return (width + 63) / 64; }
  ArrayRef<uint64_t> getRawData() const {
    return {isSingleWord() ? &word : words, std::max(1u, getNumWords())};
  }

  bool isZero() const { return getActiveBits() == 0; }
  bool isNegative() const { return width != 0 && (getRawData()[(width - 1) / 64] >> ((width - 1) % 64) & 1); }
  bool isNonNegative() const { return !isNegative(); }
  bool isStrictlyPositive() const { return !isNegative() && !isZero(); }
  /// The number of bits that the value needs as an unsigned number.
  unsigned getActiveBits() const;
  /// The number of bits that the value needs as a signed number.
  unsigned getSignificantBits() const;
  bool isIntN(unsigned bits) const { return getActiveBits() <= bits; }
  bool isSignedIntN(unsigned bits) const { return getSignificantBits() <= bits; }

  /// The low 64 bits. A narrower number is extended with zeros.
  uint64_t getZExtValue() const { return getRawData()[0]; }
  /// The low 64 bits. A narrower number is extended with its sign.
  int64_t getSExtValue() const;
  uint64_t getLimitedValue(uint64_t limit = UINT64_MAX) const {
    return getActiveBits() > 64 ? limit : std::min(getZExtValue(), limit);
  }

  APInt zextOrTrunc(unsigned newWidth) const { return withWidth(newWidth, false); }
  APInt sextOrTrunc(unsigned newWidth) const { return withWidth(newWidth, true); }

  APInt operator+(const APInt &other) const;
  APInt operator-(const APInt &other) const { return *this + -other; }
  APInt operator*(const APInt &other) const;
  APInt operator-() const { return ~*this + APInt(width, 1); }
  APInt operator~() const;
  /// Saturating addition of unsigned or signed numbers: clamps the result to the range of the width.
  APInt uadd_sat(const APInt &other) const;
  APInt sadd_sat(const APInt &other) const;

  /// Numbers of different widths are never equal. `ult` and `slt` need numbers of the same width.
  friend bool operator==(const APInt &left, const APInt &right) {
    return left.width == right.width && left.getRawData() == right.getRawData();
  }
  bool ult(const APInt &other) const;
  bool slt(const APInt &other) const {
    return isNegative() != other.isNegative() ? isNegative() : ult(other);
  }

  /// The number as text in radix 10 or 16. If `isSigned`, the highest bit is its sign.
  std::string toString(bool isSigned, unsigned radix = 10) const;

  friend hash_code hash_value(const APInt &value) {
    return hash_combine(value.width, hash_combine_range(value.getRawData()));
  }

private:
  bool isSingleWord() const { return width <= 64; }
  uint64_t *getWords() { return isSingleWord() ? &word : words; }
  void allocateWords(uint64_t lowest, bool isSigned);
  void copyWords(const APInt &other);
  void clearUnusedBits() {
    if (width == 0)
      word = 0;
    else if (unsigned used = width % 64)
      getWords()[getNumWords() - 1] &= ~uint64_t(0) >> (64 - used);
  }
  APInt withWidth(unsigned newWidth, bool copySign) const;

  unsigned width;
  union {
    uint64_t word;
    uint64_t *words;
  };
};

}  // namespace dosk
