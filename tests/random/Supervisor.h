#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "dosk/StringRef.h"

namespace pyxo::tests {

/// How a process of its own fared with one input.
struct Death {
  /// None when it died at the end, of leaks.
  std::optional<uint64_t> input;
  /// "signal 11", "exit status 1" or "still at it after 10 seconds".
  std::string reason;
  /// What it wrote to standard error.
  std::string words;
};

struct Supervision {
  uint64_t firstInput = 0;
  uint64_t inputCount;
  /// The whole run ends after this time, even when inputs are left.
  double mostSeconds;
  double mostSecondsPerInput;
  size_t mostDeaths;

  /// Takes one of the options --inputs, --seconds and --first; false for others.
  bool takeOption(dosk::StringRef name, uint64_t value);
};

/// Calls `tryInput` for each number in processes of their own, one for each core, and starts anew after the
/// input that killed one. Returns the deaths, and in `tried` how many inputs it got to.
std::vector<Death> superviseInputs(const Supervision &limits, const std::function<void(uint64_t)> &tryInput,
                                   uint64_t &tried);

}  // namespace pyxo::tests
