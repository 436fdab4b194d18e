#include "test-dialect/patterns/SharedPatterns.h"

#include <algorithm>

#include "pyxo/interfaces/FunctionOpInterface.h"
#include "pyxo/ir/Dominance.h"
#include "pyxo/ir/SymbolTable.h"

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

static bool hasCopies(Operation *op) {
  dosk::StringRef name = op->getName().getStringRef();
  return name == "test.clone_me" || name == "test.clone_region_before";
}

bool isToBeCloned(Operation *op) {
  constexpr unsigned maxLevels = 5;
  if (op->hasAttr("was_cloned"))
    return false;
  WalkResult result = op->walk([&](Operation *nested) {
    unsigned levels = 0;
    if (hasCopies(nested))
      for (Operation *outer = nested; outer != op; outer = outer->getParentOp())
        levels += hasCopies(outer);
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

/// Whether the blocks of an operation must end in a terminator.
static bool needsTerminators(Operation *parent) {
  return parent && parent->isRegistered() && !parent->getName().getFacts().hasNoTerminator;
}

bool endsItsBlock(Operation *op) {
  return !op->getNextNode() &&
         (op->isKnownTerminator() || op->getNumSuccessors() > 0 || needsTerminators(op->getParentOp()));
}

/// Whether `last` may be the last operation of a block in `parent`. Null stands for an empty block.
static bool canEndBlock(Operation *last, Operation *parent) {
  return !needsTerminators(parent) || (last && last->mightBeTerminator());
}

bool canEndBlockBefore(Operation *op) {
  Operation *last = op->getPrevNode();
  // Without `op`, the previous operation ends the block. If it has successors, it would then branch to them.
  return canEndBlock(last, op->getParentOp()) && !(last && last->hasSuccessors());
}

bool canBeErased(Operation *op) { return op->getNextNode() || canEndBlockBefore(op); }

bool needsValuesOfParent(Operation *op) {
  Operation *parent = op->getParentOp();
  WalkResult result = op->walk([&](Operation *nested) {
    for (Value operand : nested->getOperands()) {
      Operation *outer = operand.getParentBlock()->getParentOp();
      if (parent->isAncestor(outer) && !op->isAncestor(outer))
        return WalkResult::Interrupt;
    }
    return WalkResult::Advance;
  });
  return result == WalkResult::Interrupt;
}

bool findsItsValues(Block &block, dosk::function_ref<bool(Block *)> comesBefore) {
  Region *region = block.getParent();
  for (Operation &op : block) {
    WalkResult result = op.walk([&](Operation *nested) {
      for (Value operand : nested->getOperands()) {
        Operation *definition = operand.getDefiningOp();
        if (operand.getParentRegion() == region &&
            (operand.getParentBlock() == &block ? definition && !definition->isBeforeInBlock(&op)
                                                : !comesBefore(operand.getParentBlock())))
          return WalkResult::Interrupt;
      }
      return WalkResult::Advance;
    });
    if (result == WalkResult::Interrupt)
      return false;
  }
  return true;
}

bool keepsMeaningIn(Region &region, Operation *parent) {
  SymbolTableCollection symbolTables;
  return SymbolTable::keepsMeaningIn(region, parent, symbolTables);
}

bool canHoldBlocks(Operation *parent, Region &region) {
  if (region.empty())
    return true;
  return !parent->getName().getFacts().limitsBlocks && keepsMeaningIn(region, parent) &&
         std::all_of(region.begin(), region.end(),
                     [&](Block &block) { return canEndBlock(block.getTerminator(), parent); });
}

/// Whether an operation can be moved out of its parent: it uses no values from inside, and its symbols keep
/// their meaning.
static bool canLeaveParent(Operation *op) {
  Operation *parent = op->getParentOp();
  if (!parent || !parent->getBlock() || isa<FunctionOpInterface>(parent) || op->isKnownTerminator() ||
      op->hasSuccessors() || !canBeErased(op) || needsValuesOfParent(op))
    return false;
  SymbolTableCollection symbolTables;
  return SymbolTable::keepsMeaningIn(op, parent->getParentOp(), symbolTables);
}

/// Whether operations inside `parent` can use values from outside.
static bool canSeeOut(Operation *parent) { return !parent->getName().getFacts().isIsolatedFromAbove; }

bool canMoveAfterParent(Operation *op) {
  // If users of the operation stay inside the parent, they use its results before it is defined. That is only
  // valid in a graph region.
  return canLeaveParent(op) && (op->use_empty() || (canSeeOut(op->getParentOp()) &&
                                                    !hasSSADominance(*op->getParentOp()->getParentRegion())));
}

LogicalResult moveBeforeParentOp(Operation *op, PatternRewriter &rewriter) {
  // The users inside the parent must be able to use a value from outside.
  if (!canLeaveParent(op) || !(op->use_empty() || canSeeOut(op->getParentOp())))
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
