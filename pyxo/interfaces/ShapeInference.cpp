/*
 * Builds tensor types from inferred components, and answers queries for one result's shape or one
 * dimension from the shapes of all results. A query for a dimension goes through the query for a
 * shape, which by default calls `reifyResultShapes`. Failures are passed up, and an index out of
 * range emits an error on the operation.
 */
#include "pyxo/interfaces/ShapeInference.h"
#include "pyxo/interfaces/ReifyRankedShapedTypeOpInterface.h"

namespace pyxo::detail {

using dosk::failure;

void inferReturnTensorTypes(dosk::ArrayRef<ShapedTypeComponents> components,
                            dosk::SmallVectorImpl<Type> &types) {
  types.clear();
  for (const ShapedTypeComponents &component : components) {
    // Having a rank differs from having dimensions: a ranked component without sizes becomes a
    // tensor of rank 0. The attribute is dropped for unranked tensors.
    if (component.hasRank())
      types.push_back(
          RankedTensorType::get(component.getDims(), component.getElementType(), component.getAttribute()));
    else
      types.push_back(UnrankedTensorType::get(component.getElementType()));
  }
}

// The default implementations of two interface methods. Both use `reifyResultShapes`, which each class
// implements.

dosk::FailureOr<dosk::SmallVector<OpFoldResult>> reifyShapeOfResult(Operation *self, OpBuilder &builder,
                                                                    int resultIndex) {
  ReifiedRankedShapedTypeDims shapes;
  if (failed(ReifyRankedShapedTypeOpInterface(self).reifyResultShapes(builder, shapes)))
    return failure();
  // With two results, the indices 0 and 1 are valid; 2 and -1 are rejected.
  if (resultIndex < 0 || static_cast<size_t>(resultIndex) >= shapes.size())
    return self->emitOpError("invalid result index");
  return std::move(shapes[static_cast<size_t>(resultIndex)]);
}

dosk::FailureOr<OpFoldResult> reifyDimOfResult(Operation *self, OpBuilder &builder, int resultIndex,
                                               int dimension) {
  // Calls the interface method rather than the function above, so that an operation's own override
  // is used.
  auto shape = ReifyRankedShapedTypeOpInterface(self).reifyShapeOfResult(builder, resultIndex);
  if (failed(shape))
    return failure();
  if (dimension < 0 || static_cast<size_t>(dimension) >= shape->size())
    return self->emitOpError("invalid dimension");
  return (*shape)[static_cast<size_t>(dimension)];
}

}  // namespace pyxo::detail
