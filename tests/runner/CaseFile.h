#pragma once

#include <string>
#include <vector>

#include "dosk/Result.h"

namespace pyxo::tests {

/// A test case: IR and options, and the expected output.
struct Case {
  std::string name;
  /// The number of the line that contains the name of the case.
  size_t line;
  /// The text behind "-- options".
  std::string options;
  std::string input;
  /// The sections "-- error", "-- prints" and so on. Empty if the input is expected to be printed unchanged.
  std::string expected;
};

/// A file of test cases. tests/README.md describes the format.
struct CaseFile {
  /// The path of the file, relative to tests/cases.
  std::string path;
  /// The text before the first case. A line with options in it applies to every case.
  std::string head;
  std::string options;
  std::vector<Case> cases;

  /// Reports errors, and also lines that look like misspelled headlines or sections: the text below them could
  /// be taken for expected output, which `cases --update` replaces.
  static dosk::FailureOr<CaseFile> read(const std::string &path);
  /// The text of the file. Reading it gives the same cases again.
  std::string getText() const;
};

std::string getFullPath(const std::string &path);

/// Reads all files in tests/cases, in alphabetical order, then the examples in the documents. Ends the
/// process if a file can't be read.
std::vector<CaseFile> readCaseFiles();

/// Returns the text with escapes for bytes that editors don't show: a zero byte becomes "\x{00}".
std::string escape(const std::string &text);

/// The text without line breaks at its end.
std::string trimEnd(std::string text);

}  // namespace pyxo::tests
