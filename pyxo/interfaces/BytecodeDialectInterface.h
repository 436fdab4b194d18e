#pragma once

#include <memory>

#include "pyxo/interfaces/DialectVersion.h"
#include "pyxo/ir/Dialect.h"

namespace pyxo {

class DialectBytecodeReader;
class DialectBytecodeWriter;

/// The dialect's own records in bytecode. What it does not write itself is written as text.
class PYXO_EXPORT BytecodeDialectInterface : public DialectInterface::Base<BytecodeDialectInterface> {
public:
  explicit BytecodeDialectInterface(Dialect *dialect) : Base(dialect) {}

  /// Null when the record can't be read.
  virtual Attribute readAttribute(DialectBytecodeReader &reader) const;
  virtual Type readType(DialectBytecodeReader &reader) const;
  /// Fails, having written nothing, for values that the dialect has no record for.
  virtual dosk::LogicalResult writeAttribute(Attribute attribute, DialectBytecodeWriter &writer) const;
  virtual dosk::LogicalResult writeType(Type type, DialectBytecodeWriter &writer) const;

  virtual void writeVersion(DialectBytecodeWriter &writer) const;
  /// Null when the record can't be read.
  virtual std::unique_ptr<DialectVersion> readVersion(DialectBytecodeReader &reader) const;
  /// Brings what was read from a file of an older version up to date.
  virtual dosk::LogicalResult upgradeFromVersion(Operation *topLevelOp, const DialectVersion &version) const;
  /// The version that people write as `text`; null when the dialect can't write files of it.
  virtual std::unique_ptr<DialectVersion> parseVersion(dosk::StringRef text) const;
};

}  // namespace pyxo
