#include "ops/TestOps.10.h"
#include "ops/TestOps.8.h"
#include "ops/TestOps.9.h"
#include "pyxo/dialects/tensor/Sizes.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/BuiltinTypes.h"

// How operations build the sizes of their results from those of their operands.

using namespace pyxo;

namespace test {

// As values: one for each result.

/// The size of the operand's only dimension that counts.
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

/// Each result has the shape of the operand at its place counted from the end.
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

}  // namespace test
