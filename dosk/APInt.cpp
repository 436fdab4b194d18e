#include "dosk/APInt.h"

#include <algorithm>
#include <bit>

namespace dosk {

APInt::APInt(unsigned width, uint64_t value, bool isSigned) : width(width), word(value) {
  if (!isSingleWord()) {
    words = new uint64_t[getNumWords()];
    words[0] = value;
    uint64_t rest = isSigned && static_cast<int64_t>(value) < 0 ? ~uint64_t(0) : 0;
    std::fill(words + 1, words + getNumWords(), rest);
  }
  clearUnusedBits();
}

APInt::APInt(unsigned width, ArrayRef<uint64_t> given) : APInt(width, given.empty() ? 0 : given[0]) {
  std::copy_n(given.begin(), std::min<size_t>(given.size(), getNumWords()), getWords());
  clearUnusedBits();
}

APInt::APInt(const APInt &other) : width(other.width), word(other.word) {
  if (isSingleWord())
    return;
  words = new uint64_t[getNumWords()];
  std::copy_n(other.words, getNumWords(), words);
}

APInt &APInt::operator=(const APInt &other) {
  if (this != &other)
    *this = APInt(other);
  return *this;
}

APInt &APInt::operator=(APInt &&other) noexcept {
  std::swap(width, other.width);
  std::swap(word, other.word);
  return *this;
}

void APInt::clearUnusedBits() {
  if (width == 0)
    word = 0;
  else if (unsigned used = width % 64)
    getWords()[getNumWords() - 1] &= ~uint64_t(0) >> (64 - used);
}

APInt APInt::getMaxValue(unsigned width) { return ~APInt(width, 0); }
APInt APInt::getSignedMinValue(unsigned width) {
  APInt value(width, 0);
  if (width)
    value.getWords()[(width - 1) / 64] = uint64_t(1) << ((width - 1) % 64);
  return value;
}
APInt APInt::getSignedMaxValue(unsigned width) { return ~getSignedMinValue(width); }

bool APInt::fromText(StringRef text, unsigned radix, bool isSigned, APInt &value) {
  bool isNegative = isSigned && text.consume_front("-");
  // Reading takes time with the square of the length, and nothing needs numbers of more than 65,536 bits.
  constexpr size_t mostDigits = 19729;
  if (text.empty() || text.size() > mostDigits)
    return false;
  std::vector<uint64_t> magnitude = {0};
  for (char c : text) {
    unsigned digit = c >= '0' && c <= '9' ? unsigned(c - '0')
                     : c >= 'a' && c <= 'f' ? unsigned(c - 'a' + 10)
                     : c >= 'A' && c <= 'F' ? unsigned(c - 'A' + 10)
                                            : 99u;
    if (digit >= radix)
      return false;
    unsigned __int128 carry = digit;
    for (uint64_t &part : magnitude) {
      carry += static_cast<unsigned __int128>(part) * radix;
      part = static_cast<uint64_t>(carry);
      carry >>= 64;
    }
    if (carry)
      magnitude.push_back(static_cast<uint64_t>(carry));
  }
  APInt wide(static_cast<unsigned>(magnitude.size() * 64 + 1), magnitude);
  if (isNegative)
    wide = -wide;
  value = wide.trunc(std::max(1u, isSigned ? wide.getSignificantBits() : wide.getActiveBits()));
  return true;
}

unsigned APInt::getActiveBits() const {
  ArrayRef<uint64_t> data = getRawData();
  for (size_t i = data.size(); i-- > 0;)
    if (data[i])
      return static_cast<unsigned>(i * 64 + 64 - static_cast<size_t>(std::countl_zero(data[i])));
  return 0;
}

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
  return sum.ult(*this) ? getMaxValue(width) : sum;
}

APInt APInt::sadd_sat(const APInt &other) const {
  APInt sum = *this + other;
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

std::string APInt::toString(bool isSigned) const {
  bool isNegativeNumber = isSigned && isNegative();
  APInt magnitude = isNegativeNumber ? -*this : *this;
  if (isSingleWord())
    return (isNegativeNumber ? "-" : "") + std::to_string(magnitude.word);

  // Nineteen digits at a time.
  constexpr uint64_t chunk = 10000000000000000000ull;
  std::string text;
  uint64_t *data = magnitude.getWords();
  while (!magnitude.isZero()) {
    unsigned __int128 rest = 0;
    for (size_t i = magnitude.getNumWords(); i-- > 0;) {
      rest = rest << 64 | data[i];
      data[i] = static_cast<uint64_t>(rest / chunk);
      rest %= chunk;
    }
    std::string digits = std::to_string(static_cast<uint64_t>(rest));
    text.insert(0, magnitude.isZero() ? digits : std::string(19 - digits.size(), '0') + digits);
  }
  if (text.empty())
    text = "0";
  return (isNegativeNumber ? "-" : "") + text;
}

}  // namespace dosk
