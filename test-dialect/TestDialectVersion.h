#pragma once

#include <cstdint>

#include "pyxo/interfaces/DialectVersion.h"
#include "test-dialect/Export.h"

namespace test {

/// The version of the dialect that is stored in bytecode files.
struct TEST_EXPORT TestDialectVersion : pyxo::DialectVersion {
  TestDialectVersion() = default;
  TestDialectVersion(int32_t majorVersion, int32_t minorVersion)
      : majorVersion(majorVersion), minorVersion(minorVersion) {}

  /// The version of a file that is read, or the version that was requested for writing. A file without a
  /// version has the current one.
  template <class File>
  static TestDialectVersion of(const File &file) {
    auto *version = static_cast<const TestDialectVersion *>(file.dialectVersion("test"));
    return version ? *version : TestDialectVersion();
  }

  /// Before 2.0, some records had another encoding. The major version is compared as an unsigned number.
  bool isBefore2() const { return static_cast<uint32_t>(majorVersion) < 2; }
  bool isCurrent() const { return majorVersion == 2 && minorVersion == 0; }

  int32_t majorVersion = 2;
  int32_t minorVersion = 0;
};

}  // namespace test
