#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "dosk/Result.h"
#include "pyxo/interfaces/DialectVersion.h"
#include "pyxo/ir/Operation.h"
#include "pyxo/text/Parser.h"

// IR as compact, versioned files. The layout is described byte by byte in docs/bytecode.md.

namespace dosk {
class raw_ostream;
}

namespace pyxo {

/// The bytes of a file that was read, kept alive by whoever uses some of them where they lie.
class PYXO_EXPORT BytecodeBuffer {
public:
  static std::shared_ptr<BytecodeBuffer> own(std::string bytes);
  virtual ~BytecodeBuffer();

  dosk::StringRef getBytes() const { return bytes; }

protected:
  dosk::StringRef bytes;
};

struct BytecodeWriterOptions {
  static constexpr uint64_t oldestVersion = 5;
  static constexpr uint64_t currentVersion = 7;

  uint64_t formatVersion = currentVersion;
  /// Versions asked of dialects by name; the others write their current one.
  std::map<std::string, std::shared_ptr<DialectVersion>, std::less<>> dialectVersions;
};

/// Whether the bytes begin as a bytecode file does.
PYXO_EXPORT bool isBytecode(dosk::StringRef bytes);

/// Fails, having said why, when something can't be carried; what was written until then is of no use.
PYXO_EXPORT dosk::LogicalResult writeBytecode(Operation *op, dosk::raw_ostream &stream,
                                              const BytecodeWriterOptions &options = {});

/// Reads a file into a context; null after an error. `name` stands for the file in diagnostics. The IR has
/// been upgraded to the current versions of its dialects, but not verified.
PYXO_EXPORT OwnedOperation readBytecode(std::shared_ptr<BytecodeBuffer> buffer, dosk::StringRef name,
                                        PYXOContext *context);

}  // namespace pyxo
