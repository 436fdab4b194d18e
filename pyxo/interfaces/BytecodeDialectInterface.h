#pragma once

#include <memory>

#include "pyxo/interfaces/DialectVersion.h"
#include "pyxo/ir/Dialect.h"

namespace pyxo {

class DialectBytecodeReader;
class DialectBytecodeWriter;

/// Lets a dialect encode its attributes, types and version in bytecode. Without its own encoding, an
/// attribute or type is written as text.
class PYXO_EXPORT BytecodeDialectInterface : public DialectInterface::Base<BytecodeDialectInterface> {
public:
  explicit BytecodeDialectInterface(Dialect *dialect) : Base(dialect) {}

  /// Returns null if the record can't be read.
  virtual Attribute readAttribute(DialectBytecodeReader &reader) const;
  virtual Type readType(DialectBytecodeReader &reader) const;
  /// Fails, without writing anything, if the dialect has no encoding for the attribute or type.
  virtual dosk::LogicalResult writeAttribute(Attribute attribute, DialectBytecodeWriter &writer) const;
  virtual dosk::LogicalResult writeType(Type type, DialectBytecodeWriter &writer) const;

  virtual void writeVersion(DialectBytecodeWriter &writer) const;
  /// Returns null if the record can't be read.
  virtual std::unique_ptr<DialectVersion> readVersion(DialectBytecodeReader &reader) const;
  /// Updates operations that were read from a file of an older version.
  virtual dosk::LogicalResult upgradeFromVersion(Operation *topLevelOp, const DialectVersion &version) const;
  /// The version that a user gives as `text`. Null if the dialect can't write files of that version.
  virtual std::unique_ptr<DialectVersion> parseVersion(dosk::StringRef text) const;
};

}  // namespace pyxo
