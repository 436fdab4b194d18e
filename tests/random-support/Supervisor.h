#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "dosk/StringRef.h"

namespace pyxo::tests {

/// The end of a process that failed.
struct Death {
  /// Unset if the process failed at its end, because of memory leaks.
  std::optional<uint64_t> input;
  /// "signal 11", "exit status 1" or "still at it after 10 seconds".
  std::string reason;
  /// The text that the process wrote to standard error.
  std::string words;
};

struct Supervision {
  uint64_t firstInput = 0;
  uint64_t inputCount = UINT64_MAX;
  /// The run ends after this time, even if inputs are left.
  uint64_t mostSeconds = UINT64_MAX;
};

/// Reads arguments such as `--seconds=10` into the numbers with these names. Prints `usage` and ends the
/// process for any other argument.
void readNumbers(int argumentCount, char **arguments, const std::map<dosk::StringRef, uint64_t *> &numbers,
                 const char *usage);

/// Calls `tryInput` for each number, in one process for each core. After a crash, a new process continues
/// with the next input. Returns the failures, and sets `tried` to the number of inputs.
std::vector<Death> superviseInputs(const Supervision &limits, const std::function<void(uint64_t)> &tryInput,
                                   uint64_t &tried);

}  // namespace pyxo::tests
