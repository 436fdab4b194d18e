#pragma once

#include <cstdint>
#include <optional>

#include "dosk/ArrayRef.h"
#include "dosk/StringRef.h"
#include "pyxo/ir/Attribute.h"
#include "pyxo/ir/Type.h"

namespace pyxo {

class DialectVersion;

namespace detail {
class BytecodeFileWriter;
class ByteSink;
}  // namespace detail

/// Writes one record: an attribute or type of a dialect, its version, or the properties of an operation. The
/// hooks write no framing; the file keeps the bounds of each record.
class PYXO_EXPORT DialectBytecodeWriter {
public:
  DialectBytecodeWriter(detail::BytecodeFileWriter &file, detail::ByteSink &sink) : file(file), sink(sink) {}

  /// A null attribute is written too: an unverified operation may lack one.
  void writeAttribute(Attribute value);
  void writeOptionalAttribute(Attribute value) { writeAttribute(value); }
  void writeType(Type value);
  /// A variable-length integer. Signed values travel as the pattern of their 64-bit sign extension.
  void writeUnsigned(uint64_t value);
  void writeString(dosk::StringRef value);
  /// For text that does not outlive the call.
  void writeOwnedString(dosk::StringRef value) { writeString(value); }
  void writeBoolean(bool value);
  /// Integers of which most are zero.
  void writeSparseArray(dosk::ArrayRef<int32_t> values);

  /// The format version of the file being written.
  uint64_t formatVersion() const;
  /// The version that the caller asked for, or null for the dialect's current one.
  const DialectVersion *dialectVersion(dosk::StringRef dialect) const;

private:
  detail::BytecodeFileWriter &file;
  detail::ByteSink &sink;
};

}  // namespace pyxo
