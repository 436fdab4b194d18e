#pragma once

#include "tests/runner/CaseFile.h"

namespace pyxo::tests {

/// The result of a case.
struct CaseResult {
  /// The output, in the format of `Case::expected`.
  std::string actual;
  /// Describes how the printed text differs after reading it back. Empty if it doesn't.
  std::string roundTripFault;
};

/// The command-line arguments of the host for a case.
std::vector<std::string> getHostOptions(const Case &test, const std::string &commonOptions);

/// Whether the case has the option `--one-way`: its output can't be read back.
bool isOneWay(const Case &test, const std::string &commonOptions);

/// Converts printed IR to every format, reads it back and compares the printed texts. Returns a description
/// of the first difference, or an empty string.
std::string findRoundTripFault(const std::string &printed, const std::vector<std::string> &options);

/// Runs the host on the input, then checks that the output reads back. `commonOptions` are added before the
/// case's own options.
CaseResult runCase(const Case &test, const std::string &commonOptions);

}  // namespace pyxo::tests
