#include "test-dialect/patterns/SharedPatterns.h"

#include "test-dialect/patterns/Validity.h"

using namespace pyxo;

namespace test {

using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

LogicalResult incrementIntAttribute(AnyAttrOfOp op, PatternRewriter &rewriter) {
  auto attribute = dyn_cast<IntegerAttr>(op.getAttr());
  if (!attribute || attribute.getInt() >= 3)
    return failure();
  rewriter.modifyOpInPlace(op, [&] {
    uint32_t next = static_cast<uint32_t>(attribute.getInt()) + 1;
    op.setAttrAttr(rewriter.getI32IntegerAttr(static_cast<int32_t>(next)));
  });
  return success();
}

/// Whether there is a pattern that copies the operation or its blocks.
static bool isCopiedByPatterns(Operation *op) {
  dosk::StringRef name = op->getName().getStringRef();
  return name == "test.clone_me" || name == "test.clone_region_before";
}

bool isToBeCloned(Operation *op) {
  constexpr unsigned maxLevels = 5;
  if (op->hasAttr("was_cloned"))
    return false;
  WalkResult result = op->walk([&](Operation *nested) {
    unsigned levels = 0;
    if (isCopiedByPatterns(nested))
      for (Operation *outer = nested; outer != op; outer = outer->getParentOp())
        levels += isCopiedByPatterns(outer);
    return levels > maxLevels ? WalkResult::Interrupt : WalkResult::Advance;
  });
  return result != WalkResult::Interrupt;
}

LogicalResult cloneOp(Operation *op, PatternRewriter &rewriter) {
  if (!isToBeCloned(op))
    return failure();
  rewriter.clone(*op)->setAttr("was_cloned", rewriter.getUnitAttr());
  return success();
}

LogicalResult moveBeforeParentOp(Operation *op, PatternRewriter &rewriter) {
  if (!canMoveBeforeParent(op))
    return failure();
  rewriter.moveOpBefore(op, op->getParentOp());
  return success();
}

LogicalResult replaceWithNewOp(Operation *op, PatternRewriter &rewriter) {
  Operation *replacement =
      op->hasAttr("create_erase_op")
          ? rewriter.create(op->getLoc(), "test.erase_op", ValueRange())
          : rewriter.create(op->getLoc(), "test.new_op", op->getOperands(), op->getResultTypes());
  rewriter.replaceAllOpUsesWith(op, replacement->getResults());
  rewriter.eraseOp(op);
  return success();
}

}  // namespace test
