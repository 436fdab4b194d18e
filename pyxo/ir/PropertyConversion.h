#pragma once

#include <concepts>
#include <cstdint>

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Diagnostics.h"

// These functions convert plain C++ values to attributes and back. `convertFromAttribute` only changes the
// storage if it succeeds. Its error message is appended to the text that `emitError` has already written.

namespace pyxo {

namespace detail {
/// Reads an integer of any width if the number fits into `width` bits. A signless integer is read as signed
/// if `isSigned` is true, otherwise as unsigned.
PYXO_EXPORT dosk::FailureOr<uint64_t> readIntegerProperty(Attribute attribute, unsigned width, bool isSigned,
                                                          EmitErrorFn emitError);
}  // namespace detail

template <std::integral T>
Attribute convertToAttribute(PYXOContext *context, T value) {
  return IntegerAttr::get(IntegerType::get(context, sizeof(T) * 8), static_cast<int64_t>(value));
}
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, bool value);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, const std::string &value);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, dosk::ArrayRef<int64_t> values);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, dosk::ArrayRef<int32_t> values);

template <std::integral T>
dosk::LogicalResult convertFromAttribute(T &storage, Attribute attribute, EmitErrorFn emitError) {
  dosk::FailureOr<uint64_t> bits =
      detail::readIntegerProperty(attribute, sizeof(T) * 8, std::is_signed_v<T>, emitError);
  if (failed(bits))
    return dosk::failure();
  storage = static_cast<T>(*bits);
  return dosk::success();
}
PYXO_EXPORT dosk::LogicalResult convertFromAttribute(bool &storage, Attribute attribute,
                                                     EmitErrorFn emitError);
PYXO_EXPORT dosk::LogicalResult convertFromAttribute(std::string &storage, Attribute attribute,
                                                     EmitErrorFn emitError);
/// Replaces all elements of the storage.
PYXO_EXPORT dosk::LogicalResult convertFromAttribute(dosk::SmallVectorImpl<int64_t> &storage,
                                                     Attribute attribute, EmitErrorFn emitError);
PYXO_EXPORT dosk::LogicalResult convertFromAttribute(dosk::SmallVectorImpl<int32_t> &storage,
                                                     Attribute attribute, EmitErrorFn emitError);
/// For segment sizes: the array must have exactly the length of the storage.
PYXO_EXPORT dosk::LogicalResult convertFromAttribute(dosk::MutableArrayRef<int32_t> storage,
                                                     Attribute attribute, EmitErrorFn emitError);

}  // namespace pyxo
