#pragma once

#include <cstdint>

namespace pyxo::detail {

/// A pointer, a 15-bit number and a flag in a single 64-bit word. This makes results a third smaller, and
/// operands a quarter. A program can have millions of them, so every pass reads much less memory.
///
/// On the supported systems, the upper 16 bits of a program's addresses are always zero.
template <class T>
class NumberedPointer {
public:
  static constexpr uint32_t largestNumber = 0x7FFF;

  /// A number above `largestNumber` is stored as `largestNumber`.
  NumberedPointer(T *pointer, uint32_t number, bool flag)
      : bits(reinterpret_cast<uint64_t>(pointer) |
             static_cast<uint64_t>(number < largestNumber ? number : largestNumber) << 48 |
             static_cast<uint64_t>(flag) << 63) {}

  T *getPointer() const { return reinterpret_cast<T *>(bits & addressBits); }
  void setPointer(T *pointer) { bits = (bits & ~addressBits) | reinterpret_cast<uint64_t>(pointer); }
  uint32_t getNumber() const { return static_cast<uint32_t>(bits >> 48) & largestNumber; }
  bool getFlag() const { return bits >> 63; }

private:
  static constexpr uint64_t addressBits = (uint64_t(1) << 48) - 1;

  uint64_t bits;
};

}  // namespace pyxo::detail
