#pragma once

#include <cstdint>
#include <functional>
#include <map>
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
  uint64_t inputCount = UINT64_MAX;
  /// The whole run ends after this time, even when inputs are left.
  uint64_t mostSeconds = UINT64_MAX;
};

/// Reads arguments such as `--seconds=10` into the numbers of these names. Ends the process with `usage`
/// after any other.
void readNumbers(int argumentCount, char **arguments, const std::map<dosk::StringRef, uint64_t *> &numbers,
                 const char *usage);

/// Calls `tryInput` for each number in processes of their own, one for each core, and starts anew after the
/// input that killed one. Returns the deaths, and in `tried` how many inputs it got to.
std::vector<Death> superviseInputs(const Supervision &limits, const std::function<void(uint64_t)> &tryInput,
                                   uint64_t &tried);

}  // namespace pyxo::tests
