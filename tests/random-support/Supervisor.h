#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "dosk/StringRef.h"

namespace pyxo::tests {

/// Describes how a process failed.
struct Failure {
  /// The input that failed. Unset if the process failed after its last input, because of memory leaks.
  std::optional<uint64_t> input;
  /// For example "signal 11", "exit status 1" or "still at it after 10 seconds".
  std::string reason;
  /// The text that the process wrote to standard error.
  std::string errorOutput;
};

struct Supervision {
  uint64_t firstInput = 0;
  uint64_t inputCount = UINT64_MAX;
  /// The run ends after this time, even if inputs are left.
  uint64_t mostSeconds = UINT64_MAX;
};

/// Reads arguments such as `--seconds=10`. `numbers` maps "--seconds" to the variable that gets the 10. For
/// any other argument, prints `usage` and ends the process.
void readNumbers(int argumentCount, char **arguments, const std::map<dosk::StringRef, uint64_t *> &numbers,
                 const char *usage);

/// Calls `tryInput` with the number of each input, in one process for each core. After a crash, a new process
/// continues with the next input. Returns the failures, and sets `tried` to the number of tested inputs.
std::vector<Failure> superviseInputs(const Supervision &limits, const std::function<void(uint64_t)> &tryInput,
                                     uint64_t &tried);

}  // namespace pyxo::tests
