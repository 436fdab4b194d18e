#pragma once

#include <algorithm>
#include <cstdint>

namespace pyxo::detail {

/// How large the program of a text or bytecode file gets, compared with the file: a few lines with aliases or
/// counts can stand for more than any memory holds.
///
/// Only what the host itself would write out counts. So it can read every file that it has written, also
/// those of large programs that repeat themselves.
struct ProgramSize {
  static constexpr uint64_t getLargest(uint64_t fileSize) {
    constexpr uint64_t alwaysPossible = 10 << 20, mostTimesFile = 100;
    return std::max(alwaysPossible, fileSize * mostTimesFile);
  }
  bool isTooLarge() const { return impliedSize > getLargest(fileSize); }
  /// How much can be added before it is too large.
  uint64_t getRemaining() const { return getLargest(fileSize) - std::min(impliedSize, getLargest(fileSize)); }

  uint64_t fileSize = 0;
  /// How much aliases and counts add to what stands in the file.
  uint64_t impliedSize = 0;
};

}  // namespace pyxo::detail
