#include "pyxo/ir/PropertyConversion.h"

#include <algorithm>
#include <limits>

namespace pyxo {

using dosk::ArrayRef;
using dosk::failure;
using dosk::LogicalResult;
using dosk::SmallVectorImpl;
using dosk::success;

namespace {

LogicalResult fail(EmitErrorFn emitError, dosk::StringRef expected) {
  return emitOptionalError(emitError, "expected ", expected);
}

/// Accepts an integer of any width if the number fits into the property. A signless integer is read as signed
/// or unsigned, like the property.
template <class T>
LogicalResult readInteger(T &storage, Attribute attribute, EmitErrorFn emitError) {
  auto integer = dyn_cast<IntegerAttr>(attribute);
  if (!integer)
    return fail(emitError, "IntegerAttr");
  constexpr bool isSigned = std::is_signed_v<T>;
  constexpr unsigned width = sizeof(T) * 8;
  dosk::APInt value = integer.getValue();
  bool isNegative =
      value.isNegative() && (isSigned ? integer.hasSign() : integer.getType().isSignedInteger());
  bool fits = isNegative ? isSigned && value.isSignedIntN(width) : value.isIntN(width - isSigned);
  if (!fits)
    return fail(emitError, "IntegerAttr that fits in " + std::to_string(width) + " bits");
  storage = isNegative ? static_cast<T>(integer.getInt()) : static_cast<T>(integer.getUInt());
  return success();
}

template <class T>
LogicalResult readList(SmallVectorImpl<T> &storage, Attribute attribute, EmitErrorFn emitError) {
  auto array = dyn_cast<detail::DenseArrayAttrImpl<T>>(attribute);
  if (!array)
    return fail(emitError, sizeof(T) == 8 ? "DenseI64ArrayAttr" : "DenseI32ArrayAttr");
  storage.assign(array.asArrayRef());
  return success();
}

Attribute makeInteger(PYXOContext *context, unsigned width, int64_t value) {
  return IntegerAttr::get(IntegerType::get(context, width), value);
}

}  // namespace

Attribute convertToAttribute(PYXOContext *context, int64_t value) { return makeInteger(context, 64, value); }
Attribute convertToAttribute(PYXOContext *context, int32_t value) { return makeInteger(context, 32, value); }
Attribute convertToAttribute(PYXOContext *context, int16_t value) { return makeInteger(context, 16, value); }
Attribute convertToAttribute(PYXOContext *context, int8_t value) { return makeInteger(context, 8, value); }
Attribute convertToAttribute(PYXOContext *context, uint64_t value) {
  return makeInteger(context, 64, static_cast<int64_t>(value));
}
Attribute convertToAttribute(PYXOContext *context, uint32_t value) { return makeInteger(context, 32, value); }
Attribute convertToAttribute(PYXOContext *context, uint16_t value) { return makeInteger(context, 16, value); }
Attribute convertToAttribute(PYXOContext *context, uint8_t value) { return makeInteger(context, 8, value); }
Attribute convertToAttribute(PYXOContext *context, bool value) { return BoolAttr::get(context, value); }
Attribute convertToAttribute(PYXOContext *context, const std::string &value) {
  return StringAttr::get(context, value);
}
Attribute convertToAttribute(PYXOContext *context, ArrayRef<int64_t> values) {
  return DenseI64ArrayAttr::get(context, values);
}
Attribute convertToAttribute(PYXOContext *context, ArrayRef<int32_t> values) {
  return DenseI32ArrayAttr::get(context, values);
}

LogicalResult convertFromAttribute(int64_t &storage, Attribute attribute, EmitErrorFn emitError) {
  return readInteger(storage, attribute, emitError);
}
LogicalResult convertFromAttribute(int32_t &storage, Attribute attribute, EmitErrorFn emitError) {
  return readInteger(storage, attribute, emitError);
}
LogicalResult convertFromAttribute(int16_t &storage, Attribute attribute, EmitErrorFn emitError) {
  return readInteger(storage, attribute, emitError);
}
LogicalResult convertFromAttribute(int8_t &storage, Attribute attribute, EmitErrorFn emitError) {
  return readInteger(storage, attribute, emitError);
}
LogicalResult convertFromAttribute(uint64_t &storage, Attribute attribute, EmitErrorFn emitError) {
  return readInteger(storage, attribute, emitError);
}
LogicalResult convertFromAttribute(uint32_t &storage, Attribute attribute, EmitErrorFn emitError) {
  return readInteger(storage, attribute, emitError);
}
LogicalResult convertFromAttribute(uint16_t &storage, Attribute attribute, EmitErrorFn emitError) {
  return readInteger(storage, attribute, emitError);
}
LogicalResult convertFromAttribute(uint8_t &storage, Attribute attribute, EmitErrorFn emitError) {
  return readInteger(storage, attribute, emitError);
}
LogicalResult convertFromAttribute(bool &storage, Attribute attribute, EmitErrorFn emitError) {
  auto truth = dyn_cast<BoolAttr>(attribute);
  if (!truth)
    return fail(emitError, "BoolAttr");
  storage = truth.getValue();
  return success();
}
LogicalResult convertFromAttribute(std::string &storage, Attribute attribute, EmitErrorFn emitError) {
  auto text = dyn_cast<StringAttr>(attribute);
  if (!text)
    return fail(emitError, "StringAttr");
  storage = text.str();
  return success();
}
LogicalResult convertFromAttribute(SmallVectorImpl<int64_t> &storage, Attribute attribute,
                                   EmitErrorFn emitError) {
  return readList(storage, attribute, emitError);
}
LogicalResult convertFromAttribute(SmallVectorImpl<int32_t> &storage, Attribute attribute,
                                   EmitErrorFn emitError) {
  return readList(storage, attribute, emitError);
}
LogicalResult convertFromAttribute(dosk::MutableArrayRef<int32_t> storage, Attribute attribute,
                                   EmitErrorFn emitError) {
  auto array = dyn_cast<DenseI32ArrayAttr>(attribute);
  if (!array)
    return fail(emitError, "DenseI32ArrayAttr");
  if (static_cast<size_t>(array.size()) != storage.size())
    return fail(emitError, "an array of " + std::to_string(storage.size()) + " elements, but got " +
                               std::to_string(array.size()));
  std::copy(array.begin(), array.end(), storage.begin());
  return success();
}

}  // namespace pyxo
