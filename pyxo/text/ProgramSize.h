#pragma once

#include <algorithm>
#include <cstdint>

namespace pyxo::detail {

/// Limits the size of a program in proportion to its text or bytecode file. Without this limit, a few lines
/// with aliases or counts could produce a program that doesn't fit into memory.
///
/// The framework itself writes aliases for some attributes and types. Uses of these aliases don't count,
/// because it must be able to read each file that it has written.
struct ProgramSize {
  bool isTooLarge() const {
    // Programs that people write stay far below both limits.
    constexpr uint64_t alwaysPossible = 10 << 20, mostTimesFile = 100;
    return impliedSize > std::max(alwaysPossible, fileSize * mostTimesFile);
  }

  uint64_t fileSize = 0;
  /// The size that aliases and counts add to the content of the file.
  uint64_t impliedSize = 0;
};

}  // namespace pyxo::detail
