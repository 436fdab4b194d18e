#pragma once

#include "tests/runner/CaseFile.h"

namespace pyxo::tests {

/// What became of a case.
struct CaseResult {
  /// What came out, written as an expectation.
  std::string actual;
  /// How the printed text failed to read back as the same IR; empty when it did.
  std::string roundTripFault;
};

/// The arguments that the host gets for a case.
std::vector<std::string> getHostOptions(const Case &test, const std::string &commonOptions);

/// Whether its printed text is not meant to read back.
bool isOneWay(const Case &test, const std::string &commonOptions);

/// Brings what was printed with these options into each form that IR has, and reads that, which must always
/// print as the same text. Says where it does not; otherwise empty.
std::string findRoundTripFault(const std::string &printed, const std::vector<std::string> &options);

/// Runs the input through the host, and what is printed through it again. `commonOptions` precede the case's
/// own.
CaseResult runCase(const Case &test, const std::string &commonOptions);

}  // namespace pyxo::tests
