#include <algorithm>

#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/interfaces/BranchOpInterface.h"
#include "pyxo/ir/Dominance.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "test-dialect/patterns/DumpNotifications.h"
#include "test-dialect/patterns/SharedPatterns.h"
#include "test-dialect/patterns/TestPass.h"
#include "test-dialect/patterns/Validity.h"

using namespace pyxo;
using namespace test;
using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

namespace {

/// Whether all branches to `from` could go to `to` instead: both blocks must have arguments of the same
/// types, and all used values must still be defined before their uses.
bool canGoTo(Block *to, Block *from) {
  dosk::SmallVector<BlockOperand *, 4> uses;
  for (BlockOperand &use : from->getUses()) {
    if (isa<BranchOpInterface>(use.getOwner()) && to->getArgumentTypes() != from->getArgumentTypes())
      return false;
    uses.push_back(&use);
  }
  for (BlockOperand *use : uses)
    use->set(to);
  Dominance dominance;
  WalkResult result = to->getParentOp()->walk([&](Operation *op) {
    bool hasOperands = std::all_of(op->getOperands().begin(), op->getOperands().end(),
                                   [&](Value operand) { return dominance.isDefined(operand, op); });
    return hasOperands ? WalkResult::Advance : WalkResult::Interrupt;
  });
  // Restores the uses in reverse order, which keeps the order of the use list.
  for (size_t i = uses.size(); i-- > 0;)
    uses[i]->set(from);
  return result != WalkResult::Interrupt;
}

/// Makes all branches to the operation's first successor go to its second successor instead.
LogicalResult changeBlock(Operation *op, PatternRewriter &rewriter) {
  if (op->getNumSuccessors() < 2 || op->getSuccessor(0) == op->getSuccessor(1))
    return failure();
  Block *first = op->getSuccessor(0);
  Block *second = op->getSuccessor(1);
  if (!canGoTo(second, first))
    return failure();
  while (!first->use_empty()) {
    BlockOperand &use = *first->getUses().begin();
    rewriter.modifyOpInPlace(use.getOwner(), [&] { use.set(second); });
  }
  return success();
}

/// Whether all values that a block uses from its own region would be defined before their use. `comesBefore`
/// says whether another block would run before this one.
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

/// Whether copies of the region's blocks can be put before `block`, which contains the region's operation.
bool canStandBefore(Region &region, Block *block) {
  if (!canHoldBlocks(block->getParentOp(), region))
    return false;
  if (region.empty() || !block->isEntryBlock() || !block->getParentOp()->isRegistered())
    return true;
  // The first copy becomes the entry block in place of `block`, so both must have the same arguments.
  DominatorTree tree(region);
  return region.getArgumentTypes() == block->getArgumentTypes() &&
         !needsValuesOfParent(region.getParentOp()) &&
         std::all_of(region.begin(), region.end(), [&](Block &copied) {
           return !tree.isReachable(&copied) ||
                  findsItsValues(copied, [&](Block *other) { return tree.dominates(other, &copied); });
         });
}

/// Copies the blocks of an operation's region, and inserts them before the operation's own block.
LogicalResult cloneRegionBefore(Operation *op, PatternRewriter &rewriter) {
  if (!isToBeCloned(op))
    return failure();
  for (Region &region : op->getRegions())
    if (!canStandBefore(region, op->getBlock()))
      return failure();
  for (Region &region : op->getRegions())
    rewriter.cloneRegionBefore(region, *op->getParentRegion(), op->getBlock());
  op->setAttr("was_cloned", rewriter.getUnitAttr());
  return success();
}

LogicalResult eraseMatch(Operation *op, PatternRewriter &rewriter) {
  if (!canBeErased(op))
    return failure();
  rewriter.eraseOp(op);
  return success();
}

/// Replaces the operation's first successor by the block that contains the operation. Only applied if
/// `strictness` lets the driver visit operations outside its list.
LogicalResult changeImplicitly(Operation *op, PatternRewriter &rewriter) {
  if (op->getNumSuccessors() == 0 || op->getSuccessor(0) == op->getBlock())
    return failure();
  rewriter.modifyOpInPlace(op, [&] { op->setSuccessor(op->getBlock(), 0); });
  return success();
}

LogicalResult inlineBlocksIntoParent(Operation *op, PatternRewriter &rewriter) {
  bool changed = false;
  for (Region &region : op->getRegions())
    // Only moves blocks without arguments and without a terminator. Stops at a block that uses values of
    // later blocks.
    while (!region.empty() && region.front().getNumArguments() == 0 &&
           (region.front().empty() || !endsItsBlock(&region.front().back())) &&
           findsItsValues(region.front(), [](Block *) { return false; }) &&
           keepsMeaningIn(region, op->getParentOp())) {
      rewriter.inlineBlockBefore(&region.front(), op);
      changed = true;
    }
  return success(changed);
}

/// Inserts a copy of an operation. Marks the operation and the copy, so that neither is copied again.
LogicalResult insertSameOp(Operation *op, PatternRewriter &rewriter) {
  if (op->hasAttr("skip"))
    return failure();
  Operation *same = rewriter.create(op->getLoc(), op->getName(), op->getOperands(), op->getResultTypes());
  rewriter.modifyOpInPlace(op, [&] { op->setAttr("skip", rewriter.getBoolAttr(true)); });
  same->setAttr("skip", rewriter.getBoolAttr(true));
  return success();
}

LogicalResult splitBlockHere(Operation *op, PatternRewriter &rewriter) {
  if (op->getParentOp()->getName().getFacts().limitsBlocks || !canEndBlockBefore(op))
    return failure();
  rewriter.splitBlock(op->getBlock(), op);
  rewriter.replaceOp(op,
                     rewriter.create(op->getLoc(), "test.new_op", op->getOperands(), op->getResultTypes()));
  return success();
}

struct StrictPattern {
  dosk::StringRef root;
  LogicalResult (*function)(Operation *, PatternRewriter &);
  /// Whether the operations that the pattern matches are in the driver's initial list.
  bool isListed = true;
};
constexpr StrictPattern strictPatterns[] = {
    {"test.change_block_op", changeBlock},
    {"test.clone_me", cloneOp},
    {"test.clone_region_before", cloneRegionBefore},
    {"test.erase_op", eraseMatch},
    {"test.implicit_change_op", changeImplicitly, false},
    {"test.inline_blocks_into_parent", inlineBlocksIntoParent},
    {"test.insert_same_op", insertSameOp},
    {"test.move_before_parent_op", moveBeforeParentOp},
    {"test.replace_with_new_op", replaceWithNewOp},
    {"test.split_block_here", splitBlockHere},
};

/// Applies patterns to a list of operations. The option `strictness` says which operations outside of the
/// list may be changed.
struct TestStrictPatternDriver : TestPass<TestStrictPatternDriver, func::FuncOp> {
  static constexpr const char *argument = "test-strict-pattern-driver";
  static constexpr const char *description = "Test strict mode of pattern driver";

  Option<std::string> strictness{*this, "strictness", "Can be {AnyOp, ExistingAndNewOps, ExistingOps}",
                                 "AnyOp"};

  void runOnOperation() override {
    Operation *function = getOperation();
    RewritePatternSet patterns(function->getContext());
    for (const StrictPattern &pattern : strictPatterns)
      patterns.add(pattern.root, pattern.function);
    dosk::SmallVector<Operation *, 6> operations;
    function->walk([&](Operation *op) {
      for (const StrictPattern &pattern : strictPatterns)
        if (pattern.isListed && op->getName().getStringRef() == pattern.root)
          operations.push_back(op);
    });

    DumpNotifications listener;
    GreedyRewriteConfig config;
    config.strictness = getStrictness();
    config.listener = &listener;
    bool changed = false;
    bool allErased = false;
    // The pass succeeds even if a limit stopped the driver.
    (void)applyOpPatternsGreedily(operations, std::move(patterns), config, &changed, &allErased);
    Builder builder(function);
    function->setAttr("pattern_driver_changed", builder.getBoolAttr(changed));
    function->setAttr("pattern_driver_all_erased", builder.getBoolAttr(allErased));
  }

private:
  GreedyRewriteStrictness getStrictness() const {
    if (strictness.getValue() == "AnyOp")
      return GreedyRewriteStrictness::AnyOp;
    if (strictness.getValue() == "ExistingAndNewOps")
      return GreedyRewriteStrictness::ExistingAndNewOps;
    return GreedyRewriteStrictness::ExistingOps;
  }
};

}  // namespace

namespace test {

void registerTestStrictPatternDriver() { PassRegistration<TestStrictPatternDriver>(); }

}  // namespace test
