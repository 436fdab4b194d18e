#pragma once

#include <atomic>
#include <string>

#include "dosk/Hashing.h"
#include "dosk/Stream.h"
#include "pyxo/text/FieldParser.h"
#include "test-dialect/Export.h"

namespace test {

/// A string that counts its copies. Tests use it to see how often an attribute parameter is copied.
struct TEST_EXPORT CopyCount {
  CopyCount(std::string value = {}) : value(std::move(value)) {}
  CopyCount(const CopyCount &other) : value(other.value) { ++counter; }
  CopyCount &operator=(const CopyCount &other) {
    ++counter;
    value = other.value;
    return *this;
  }
  CopyCount(CopyCount &&other) = default;
  CopyCount &operator=(CopyCount &&other) = default;

  friend bool operator==(const CopyCount &left, const CopyCount &right) { return left.value == right.value; }
  friend dosk::hash_code hash_value(const CopyCount &count) { return dosk::hash_value(count.value); }

  std::string value;
  /// The number of all copies in this process.
  static std::atomic<int> counter;
};

TEST_EXPORT dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, const CopyCount &count);

/// Reads and prints a string by its alias, or else as a keyword or in quotes.
TEST_EXPORT dosk::ParseResult parseAliasOrText(pyxo::AsmParser &parser, pyxo::StringAttr &value);
TEST_EXPORT void printAliasOrText(pyxo::AsmPrinter &printer, pyxo::StringAttr value);

}  // namespace test

/// A CopyCount is read as one keyword.
template <>
struct pyxo::FieldParser<::test::CopyCount> {
  TEST_EXPORT static dosk::FailureOr<::test::CopyCount> parse(AsmParser &parser);
};
