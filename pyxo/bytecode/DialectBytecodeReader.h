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

/// Reads one record. If a function fails, it has already reported an error.
class PYXO_EXPORT DialectBytecodeReader {
public:
  DialectBytecodeReader(detail::BytecodeFileReader &file, detail::ByteCursor &cursor)
      : file(file), cursor(cursor) {}

  /// Fails if the attribute is null.
  dosk::LogicalResult readAttribute(Attribute &value);
  /// Reads an attribute of one class, base class or interface. If it belongs to another class, sets `value`
  /// to null and fails.
  template <class T>
  dosk::LogicalResult readAttribute(T &value) {
    Attribute read;
    if (failed(readAttribute(read)))
      return dosk::failure();
    return convert(read, value);
  }
  /// Like `readAttribute`, but also accepts null.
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
  /// The result refers to the bytes of the file.
  dosk::LogicalResult readString(dosk::StringRef &value);
  dosk::LogicalResult readBoolean(bool &value);
  /// Fills the whole array. Elements that are not in the file become zero.
  dosk::LogicalResult readSparseArray(dosk::MutableArrayRef<int32_t> values);

  InFlightDiagnostic emitError(dosk::StringRef text = {}) const;
  PYXOContext *getContext() const;
  /// The number of unread bytes in the record. Use it to check a count: each element takes at least one byte.
  size_t getRemainingSize() const;

  uint64_t formatVersion() const;
  /// The version of a dialect in the file, or null if the file contains none.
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
