#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "dosk/Result.h"
#include "pyxo/interfaces/DialectVersion.h"
#include "pyxo/ir/Operation.h"
#include "pyxo/text/Parser.h"

// Reads and writes IR as compact, versioned files. docs/bytecode.md describes their layout byte by byte.

namespace dosk {
class raw_ostream;
}

namespace pyxo {

struct BytecodeWriterOptions {
  static constexpr uint64_t oldestVersion = 5;
  static constexpr uint64_t currentVersion = 7;

  uint64_t formatVersion = currentVersion;
  /// The requested versions of dialects, by name. All other dialects write their current version.
  std::map<std::string, std::shared_ptr<DialectVersion>, std::less<>> dialectVersions;
};

/// Whether the bytes begin like a bytecode file.
PYXO_EXPORT bool isBytecode(dosk::StringRef bytes);

/// Writes an operation as a bytecode file. If that is impossible, reports an error and writes nothing.
PYXO_EXPORT dosk::LogicalResult writeBytecode(Operation *op, dosk::raw_ostream &stream,
                                              const BytecodeWriterOptions &options = {});

/// Reads a bytecode file. Returns null after an error. Diagnostics refer to the file as `name`. The result is
/// upgraded to the current versions of its dialects, but not verified.
PYXO_EXPORT OwnedOperation readBytecode(std::string bytes, dosk::StringRef name, PYXOContext *context);

}  // namespace pyxo
