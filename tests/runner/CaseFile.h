#pragma once

#include <string>
#include <vector>

#include "dosk/Result.h"

namespace pyxo::tests {

/// One case: what goes in, and below it what comes out.
struct Case {
  std::string name;
  /// Where its name stands in the file.
  size_t line;
  /// The rest of its line "-- options".
  std::string options;
  std::string input;
  /// Everything from the first other line that begins with "-- "; empty when the input prints as it stands.
  std::string expected;
};

/// A file of cases; README.md describes the format.
struct CaseFile {
  /// Within tests/cases.
  std::string path;
  /// What stands before the first case. An options line in it holds for every case.
  std::string head;
  std::string options;
  std::vector<Case> cases;

  static dosk::FailureOr<CaseFile> read(const std::string &path);
  /// The text of the file, which reads back as the same cases.
  std::string getText() const;
};

std::string getFullPath(const std::string &path);

/// All files of tests/cases, in the order of their names, then the examples in the documents.
std::vector<CaseFile> readCaseFiles();

/// Bytes that editors and differences don't show as they are, such as NUL, as "\x{00}".
std::string showBytes(const std::string &text);

/// Without line breaks at the end.
std::string trimEnd(std::string text);

}  // namespace pyxo::tests
