/*
 * Writes small case files with one faulty line each to a temporary path, and checks that
 * `CaseFile::read` fails and names the number of that line on standard error. The same path, once
 * deleted, serves as the unreadable file.
 */
#include "tests/runner/CaseFile.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

using namespace pyxo::tests;

/// A misspelled line must not turn the IR below it into expected output, which `cases --update` replaces.
TEST(CaseFile, RefusesMisspelledLines) {
  constexpr struct {
    const char *text;
    const char *place;
  } files[] = {
      {"=first\n\"a.b\"() : () -> ()\n", ":1: "},
      {"== first\n-- option --generic\n\"a.b\"() : () -> ()\n", ":2: "},
      {"== first\n-- options --emit=generic\n-- options --locations\n\"a.b\"() : () -> ()\n", ":3: "},
      {"== first\n\"a.b\"() : () -> ()\n--prints\n\"a.b\"() : () -> ()\n", ":3: "},
      {"== first\n%0\n-- error 1:1\nexpected\n\n==second\n\"a.b\"() : () -> ()\n", ":6: "},
      {"== first\n%0\n-- error 1:1\nexpected\n-- options --locations\n", ":5: "},
      {"== first\n%0\n-- error 1:1\nexpected\n\n= second\n\"a.b\"() : () -> ()\n", ":6: "},
      {"== first\n%0\n-- error 1:1\nexpected\n\n == second\n\"a.b\"() : () -> ()\n", ":6: "},
      {"== first\n%0\n-- error 1:1\nexpected\n\n// About the second.\n== second\n", ":6: "},
  };
  // The process ID keeps test processes that run at the same time from overwriting each other's
  // file.
  std::string path = testing::TempDir() + "misspelled" + std::to_string(getpid()) + ".cases";
  for (auto [text, place] : files) {
    std::ofstream(path) << text;
    // `succeeded` returns false for a refused file, which becomes exit code 0; a file that is
    // accepted would exit with 1 and fail the test. The exit happens in a child process, whose
    // standard error must match `place`.
    EXPECT_EXIT(std::exit(succeeded(CaseFile::read(path))), testing::ExitedWithCode(0), place) << text;
  }
  std::filesystem::remove(path);
  EXPECT_EXIT(std::exit(succeeded(CaseFile::read(path))), testing::ExitedWithCode(0), "can't be read");
}
