#include "test-dialect/behaviour/TypeInference.h"

#include "pyxo/classes/OperationBuilding.h"
#include "pyxo/dialects/tensor/Sizes.h"
#include "pyxo/ir/Diagnostics.h"
#include "test-dialect/ops/TypeInference.h"
#include "test-dialect/ops/syntax/TypeInference.h"

// Infers the types of results from operands, properties and regions.

using namespace pyxo;

namespace test {

/// The type of both operands. Reports an error if they differ.
static dosk::LogicalResult inferFromTwoOperands(std::optional<Location> location, ValueRange operands,
                                                dosk::SmallVectorImpl<Type> &types) {
  if (operands.size() < 2)
    return emitOptionalError(location, "expected 2 operands, but got ", operands.size());
  Type first = operands[0].getType(), second = operands[1].getType();
  if (first != second)
    return emitOptionalError(location, "operand type mismatch ", first, " vs ", second);
  types.assign({first});
  return dosk::success();
}

dosk::LogicalResult OpWithInferTypeInterfaceOp::inferReturnTypes(PYXOContext *,
                                                                 std::optional<Location> location,
                                                                 ValueRange operands, DictionaryAttr,
                                                                 PropertyRef, RegionRange,
                                                                 dosk::SmallVectorImpl<Type> &types) {
  return inferFromTwoOperands(location, operands, types);
}

dosk::LogicalResult OpWithInferTypeAdaptorInterfaceOp::inferReturnTypes(PYXOContext *,
                                                                        std::optional<Location> location,
                                                                        Adaptor adaptor,
                                                                        dosk::SmallVectorImpl<Type> &types) {
  return inferFromTwoOperands(location, adaptor.getOperands(), types);
}

/// An integer type whose width is the sum of both properties, truncated to 32 bits.
dosk::LogicalResult TestOpWithPropertiesAndInferredType::inferReturnTypes(
    PYXOContext *context, std::optional<Location> location, ValueRange, DictionaryAttr,
    PropertyRef properties, RegionRange, dosk::SmallVectorImpl<Type> &types) {
  const auto *values = properties.as<Properties>();
  if (!values || !values->lhs)
    return emitOptionalError(location, "expected 'lhs' to infer the result type from");
  uint64_t width = values->lhs.getValue().getLimitedValue() + static_cast<uint64_t>(values->rhs);
  types.push_back(IntegerType::get(context, static_cast<uint32_t>(width)));
  return dosk::success();
}

// test.op_with_refine_type_if: the result has the type of the operands. If another result type is given,
// reports an error.

dosk::LogicalResult OpWithRefineTypeInterfaceOp::inferReturnTypes(
    PYXOContext *context, std::optional<Location> location, ValueRange operands, DictionaryAttr attributes,
    PropertyRef properties, RegionRange regions, dosk::SmallVectorImpl<Type> &types) {
  types.clear();
  return refineReturnTypes(context, location, operands, attributes, properties, regions, types);
}

dosk::LogicalResult OpWithRefineTypeInterfaceOp::refineReturnTypes(PYXOContext *,
                                                                   std::optional<Location> location,
                                                                   ValueRange operands, DictionaryAttr,
                                                                   PropertyRef, RegionRange,
                                                                   dosk::SmallVectorImpl<Type> &types) {
  dosk::SmallVector<Type, 1> inferred;
  if (failed(inferFromTwoOperands(location, operands, inferred)))
    return dosk::failure();
  if (types.empty())
    types.push_back({});
  if (types[0] && types[0] != inferred[0])
    return emitOptionalError(location, "required first operand and result to match");
  types[0] = inferred[0];
  return dosk::success();
}

/// A tensor with the operand's first dimension and the element type i17, which shows that the type was
/// inferred.
static dosk::LogicalResult inferFirstDimension(std::optional<Location> location, ValueRange operands,
                                               dosk::SmallVectorImpl<ShapedTypeComponents> &components) {
  auto type = operands.empty() ? ShapedType() : dyn_cast<ShapedType>(operands[0].getType());
  if (!type)
    return emitOptionalError(location, "only shaped type operands allowed");
  auto ranked = dyn_cast<RankedTensorType>(type);
  int64_t size = type.getShape().empty() ? ShapedType::kDynamic : type.getShape()[0];
  components.emplace_back(dosk::ArrayRef<int64_t>(size), IntegerType::get(type.getContext(), 17),
                          ranked ? ranked.getEncoding() : Attribute());
  return dosk::success();
}

dosk::LogicalResult OpWithShapedTypeInferTypeInterfaceOp::inferReturnTypeComponents(
    PYXOContext *, std::optional<Location> location, ValueShapeRange operands, DictionaryAttr, PropertyRef,
    RegionRange, dosk::SmallVectorImpl<ShapedTypeComponents> &components) {
  return inferFirstDimension(location, operands, components);
}

dosk::LogicalResult OpWithShapedTypeInferTypeAdaptorInterfaceOp::inferReturnTypeComponents(
    PYXOContext *, std::optional<Location> location, Adaptor adaptor,
    dosk::SmallVectorImpl<ShapedTypeComponents> &components) {
  return inferFirstDimension(location, adaptor.getOperands(), components);
}

/// The size of the operand's first dimension.
static dosk::LogicalResult reifyFirstDimension(Operation *op, OpBuilder &builder, ValueRange operands,
                                               dosk::SmallVectorImpl<Value> &shapes) {
  if (operands.empty())
    return dosk::failure();
  shapes.assign({builder.createOrFold<tensor::DimOp>(op->getLoc(), operands[0], 0)});
  return dosk::success();
}

dosk::LogicalResult OpWithShapedTypeInferTypeInterfaceOp::reifyReturnTypeShapes(
    OpBuilder &builder, ValueRange operands, dosk::SmallVectorImpl<Value> &shapes) {
  return reifyFirstDimension(*this, builder, operands, shapes);
}

dosk::LogicalResult OpWithShapedTypeInferTypeAdaptorInterfaceOp::reifyReturnTypeShapes(
    OpBuilder &builder, ValueRange operands, dosk::SmallVectorImpl<Value> &shapes) {
  return reifyFirstDimension(*this, builder, operands, shapes);
}

// Operations whose forms leave out the inferred types.

/// One result for each operand: first those of group `a`, then those of group `b`.
dosk::LogicalResult FormatInferTypeVariadicOperandsOp::inferReturnTypes(
    PYXOContext *, std::optional<Location>, ValueRange operands, DictionaryAttr attributes,
    PropertyRef properties, RegionRange regions, dosk::SmallVectorImpl<Type> &types) {
  Adaptor adaptor = makeAdaptor<Adaptor>(operands, attributes, properties, regions);
  for (ValueRange group : {adaptor.getA(), adaptor.getB()})
    types.append(group.getTypes().begin(), group.getTypes().end());
  return dosk::success();
}

/// One result for each argument of the region.
dosk::LogicalResult FormatInferTypeRegionsOp::inferReturnTypes(PYXOContext *, std::optional<Location>,
                                                               ValueRange, DictionaryAttr, PropertyRef,
                                                               RegionRange regions,
                                                               dosk::SmallVectorImpl<Type> &types) {
  return regions.empty() ? dosk::failure() : inferAs(regions.front()->getArgumentTypes(), types);
}

}  // namespace test
