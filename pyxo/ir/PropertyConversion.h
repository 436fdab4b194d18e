#pragma once

#include <cstdint>

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Diagnostics.h"

// These functions convert plain properties to attributes and back. `convertFromAttribute` only changes the
// storage if it succeeds. Its message is appended to the text that `emitError` has already written.

namespace pyxo {

PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, int64_t value);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, int32_t value);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, int16_t value);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, int8_t value);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, uint64_t value);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, uint32_t value);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, uint16_t value);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, uint8_t value);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, bool value);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, const std::string &value);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, dosk::ArrayRef<int64_t> values);
PYXO_EXPORT Attribute convertToAttribute(PYXOContext *context, dosk::ArrayRef<int32_t> values);

PYXO_EXPORT dosk::LogicalResult convertFromAttribute(int64_t &storage, Attribute attribute,
                                                     EmitErrorFn emitError);
PYXO_EXPORT dosk::LogicalResult convertFromAttribute(int32_t &storage, Attribute attribute,
                                                     EmitErrorFn emitError);
PYXO_EXPORT dosk::LogicalResult convertFromAttribute(int16_t &storage, Attribute attribute,
                                                     EmitErrorFn emitError);
PYXO_EXPORT dosk::LogicalResult convertFromAttribute(int8_t &storage, Attribute attribute,
                                                     EmitErrorFn emitError);
PYXO_EXPORT dosk::LogicalResult convertFromAttribute(uint64_t &storage, Attribute attribute,
                                                     EmitErrorFn emitError);
PYXO_EXPORT dosk::LogicalResult convertFromAttribute(uint32_t &storage, Attribute attribute,
                                                     EmitErrorFn emitError);
PYXO_EXPORT dosk::LogicalResult convertFromAttribute(uint16_t &storage, Attribute attribute,
                                                     EmitErrorFn emitError);
PYXO_EXPORT dosk::LogicalResult convertFromAttribute(uint8_t &storage, Attribute attribute,
                                                     EmitErrorFn emitError);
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
