#include "test-dialect/ops/ShapeReification.h"

#include "pyxo/dialects/tensor/Sizes.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/BuiltinTypes.h"

// Creates operations that compute the shapes of results from those of the operands.

using namespace pyxo;

namespace test {

// Operations that compute one value for each result: its whole shape.

/// The first result has the shape of the last operand, and so on in reverse order.
dosk::LogicalResult OpWithResultShapeInterfaceOp::reifyReturnTypeShapes(
    OpBuilder &builder, ValueRange operands, dosk::SmallVectorImpl<Value> &shapes) {
  for (size_t i = operands.size(); i-- > 0;) {
    auto type = dyn_cast<RankedTensorType>(operands[i].getType());
    if (!type)
      return dosk::failure();
    dosk::SmallVector<Value> sizes;
    for (int64_t dimension = 0; dimension < type.getRank(); ++dimension)
      sizes.push_back(builder.createOrFold<tensor::DimOp>(getLoc(), operands[i], dimension));
    Type listType = RankedTensorType::get({type.getRank()}, builder.getIndexType());
    shapes.push_back(builder.create<tensor::FromElementsOp>(getLoc(), listType, sizes).getResult());
  }
  return dosk::success();
}

// Operations that compute one entry for each dimension: an attribute if the size is known, else a value.

/// Returns the operand that has the same shape as the result; null if there is none.
static Value getSizedLike(Operation *op, int result) {
  int64_t operand = static_cast<int64_t>(op->getNumOperands()) - 1 - result;
  if (result < 0 || operand < 0)
    return {};
  Value value = op->getOperand(static_cast<unsigned>(operand));
  return isa<RankedTensorType>(value.getType()) ? value : Value();
}

dosk::LogicalResult ReifyShapedTypeUsingReifyResultShapesOp::reifyResultShapes(
    OpBuilder &builder, ReifiedRankedShapedTypeDims &shapes) {
  for (unsigned i = 0; i < (*this)->getNumOperands(); ++i) {
    Value like = getSizedLike(*this, static_cast<int>(i));
    if (!like)
      return dosk::failure();
    dosk::SmallVector<OpFoldResult> sizes = tensor::getMixedSizes(builder, getLoc(), like);
    shapes.emplace_back(sizes.begin(), sizes.end());
  }
  return dosk::success();
}

dosk::FailureOr<dosk::SmallVector<OpFoldResult>> ReifyShapedTypeUsingReifyShapeOfResultOp::reifyShapeOfResult(
    OpBuilder &builder, int resultIndex) {
  Value like = getSizedLike(*this, resultIndex);
  if (!like)
    return dosk::failure();
  return tensor::getMixedSizes(builder, getLoc(), like);
}

dosk::FailureOr<OpFoldResult> ReifyShapedTypeUsingReifyDimOfResultOp::reifyDimOfResult(OpBuilder &builder,
                                                                                       int resultIndex,
                                                                                       int dimension) {
  Value like = getSizedLike(*this, resultIndex);
  if (!like || dimension < 0 || dimension >= cast<RankedTensorType>(like.getType()).getRank())
    return dosk::failure();
  return tensor::getMixedSize(builder, getLoc(), like, dimension);
}

// Operations that can compute only the first size. The entry for the second size is null.

static dosk::SmallVector<OpFoldResult> getFirstSizeOnly(Operation *op, OpBuilder &builder) {
  return {tensor::getMixedSize(builder, op->getLoc(), op->getOperand(0), 0), OpFoldResult()};
}

dosk::LogicalResult UnreifiableResultShapesOp::reifyResultShapes(OpBuilder &builder,
                                                                 ReifiedRankedShapedTypeDims &shapes) {
  shapes.assign({getFirstSizeOnly(*this, builder)});
  return dosk::success();
}

dosk::FailureOr<dosk::SmallVector<OpFoldResult>> UnreifiableResultShapeOp::reifyShapeOfResult(
    OpBuilder &builder, int) {
  return getFirstSizeOnly(*this, builder);
}

dosk::FailureOr<OpFoldResult> UnreifiableDimOfResultShapeOp::reifyDimOfResult(OpBuilder &builder, int,
                                                                              int dimension) {
  if (dimension != 0)
    return dosk::failure();
  return tensor::getMixedSize(builder, getLoc(), getOperand(), 0);
}

}  // namespace test
