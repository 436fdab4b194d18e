#pragma once

#include <cstdint>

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
/// size of the record is stored automatically.
class PYXO_EXPORT DialectBytecodeWriter {
public:
  DialectBytecodeWriter(detail::BytecodeFileWriter &file, detail::ByteSink &sink) : file(file), sink(sink) {}

  /// Accepts null, for an attribute that is absent.
  void writeAttribute(Attribute value);
  void writeType(Type value);
  /// Writes an integer, which takes few bytes if it is small. Sign-extend signed integers to 64 bits first.
  void writeUnsigned(uint64_t value);
  void writeString(dosk::StringRef value);
  /// The same as `writeString`. Both copy the string.
  void writeOwnedString(dosk::StringRef value) { writeString(value); }
  void writeBoolean(bool value);
  /// Writes an array in which most elements are zero.
  void writeSparseArray(dosk::ArrayRef<int32_t> values);

  uint64_t formatVersion() const;
  /// The requested version of a dialect, or null for its current version.
  const DialectVersion *dialectVersion(dosk::StringRef dialect) const;

private:
  detail::BytecodeFileWriter &file;
  detail::ByteSink &sink;
};

}  // namespace pyxo
