#include "pyxo/ir/PropertyConversion.h"

#include <algorithm>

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

template <class T>
LogicalResult readList(SmallVectorImpl<T> &storage, Attribute attribute, EmitErrorFn emitError) {
  auto array = dyn_cast<detail::DenseArrayAttrImpl<T>>(attribute);
  if (!array)
    return fail(emitError, sizeof(T) == 8 ? "DenseI64ArrayAttr" : "DenseI32ArrayAttr");
  storage.assign(array.asArrayRef());
  return success();
}

}  // namespace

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

dosk::FailureOr<uint64_t> detail::readIntegerProperty(Attribute attribute, unsigned width, bool isSigned,
                                                      EmitErrorFn emitError) {
  auto integer = dyn_cast<IntegerAttr>(attribute);
  if (!integer)
    return fail(emitError, "IntegerAttr");
  dosk::APInt value = integer.getValue();
  bool isNegative =
      value.isNegative() && (isSigned ? integer.hasSign() : integer.getType().isSignedInteger());
  bool fits = isNegative ? isSigned && value.isSignedIntN(width) : value.isIntN(width - isSigned);
  if (!fits)
    return fail(emitError, "IntegerAttr that fits in " + std::to_string(width) + " bits");
  return isNegative ? static_cast<uint64_t>(integer.getInt()) : integer.getUInt();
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
