#pragma once

#include <algorithm>
#include <cstdint>

namespace pyxo::detail {

/// How many regions may lie in one another, and how many attributes and types, however the program was made:
/// so deep a program can be written and read in every form, and whoever goes through it by recursion has stack
/// enough. The verifier refuses more.
constexpr unsigned deepestNesting = 256;
/// What readers and printers let pass: neither the module that stands around a text counts, nor the dictionary
/// around the attributes of an operation.
constexpr unsigned mostLevels = deepestNesting + 1;
/// How many values printers write for one where no alias can stand for any: each may hold the next one twice.
constexpr unsigned mostValuesInFull = 1 << 25;

/// How much there is in an attribute or type, itself included, when all that it holds stands there in full.
struct Extent {
  /// How deep values lie in one another.
  uint32_t levels = 0;
  uint32_t values = 0;

  void add(Extent other) {
    levels = std::max(levels, other.levels);
    values += std::min(other.values, UINT32_MAX - values);
  }
};

}  // namespace pyxo::detail
