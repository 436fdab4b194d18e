#pragma once

#include <atomic>
#include <string>

#include "dosk/Hashing.h"
#include "dosk/Stream.h"
#include "pyxo/text/FieldParser.h"
#include "test-dialect/Export.h"

namespace test {

/// A text that counts how often it is copied, so that others can see what handling an attribute costs.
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
  /// All copies in this process.
  static std::atomic<int> counter;
};

TEST_EXPORT dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, const CopyCount &count);

/// A string by its alias, else as a word or in quotes.
TEST_EXPORT dosk::ParseResult parseAliasOrText(pyxo::AsmParser &parser, pyxo::StringAttr &value);
TEST_EXPORT void printAliasOrText(pyxo::AsmPrinter &printer, pyxo::StringAttr value);

}  // namespace test

/// One keyword.
template <>
struct pyxo::FieldParser<::test::CopyCount> {
  TEST_EXPORT static dosk::FailureOr<::test::CopyCount> parse(AsmParser &parser);
};
