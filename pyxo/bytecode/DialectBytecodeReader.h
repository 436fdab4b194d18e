#pragma once

#include <cstdint>

#include "dosk/ArrayRef.h"
#include "dosk/Result.h"
#include "dosk/TypeName.h"
#include "pyxo/ir/Casting.h"
#include "pyxo/ir/Diagnostics.h"

namespace pyxo {

class DialectVersion;

namespace detail {
class BytecodeFileReader;
class ByteCursor;
}  // namespace detail

/// Reads one record. A failed read has said why; its caller adds nothing.
class PYXO_EXPORT DialectBytecodeReader {
public:
  DialectBytecodeReader(detail::BytecodeFileReader &file, detail::ByteCursor &cursor)
      : file(file), cursor(cursor) {}

  /// A missing attribute is a failure.
  dosk::LogicalResult readAttribute(Attribute &value);
  /// An attribute of one class, base class or interface; null after a mismatch.
  template <class T>
  dosk::LogicalResult readAttribute(T &value) {
    Attribute read;
    if (failed(readAttribute(read)))
      return dosk::failure();
    return convert(read, value);
  }
  /// An absent attribute gives null.
  dosk::LogicalResult readOptionalAttribute(Attribute &value);
  template <class T>
  dosk::LogicalResult readOptionalAttribute(T &value) {
    Attribute read;
    if (failed(readOptionalAttribute(read)))
      return dosk::failure();
    if (!read) {
      value = T();
      return dosk::success();
    }
    return convert(read, value);
  }
  dosk::LogicalResult readType(Type &value);
  dosk::LogicalResult readUnsigned(uint64_t &value);
  /// A view of the file's bytes.
  dosk::LogicalResult readString(dosk::StringRef &value);
  dosk::LogicalResult readBoolean(bool &value);
  /// Fills the whole array; entries that are not in the file become zero.
  dosk::LogicalResult readSparseArray(dosk::MutableArrayRef<int32_t> values);

  InFlightDiagnostic emitError(dosk::StringRef text = {}) const;
  PYXOContext *getContext() const;
  /// How much of the record is left: no count read from it can promise more elements than that.
  size_t getRemainingSize() const;

  /// The format version that the file records.
  uint64_t formatVersion() const;
  /// The version that the file records, or null.
  const DialectVersion *dialectVersion(dosk::StringRef dialect) const;

private:
  template <class T>
  dosk::LogicalResult convert(Attribute read, T &value) {
    value = dyn_cast<T>(read);
    if (value)
      return dosk::success();
    return emitError() << "expected " << dosk::getTypeName<T>() << ", but got: " << read;
  }

  detail::BytecodeFileReader &file;
  detail::ByteCursor &cursor;
};

}  // namespace pyxo
