#include <algorithm>

#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/interfaces/BranchOpInterface.h"
#include "pyxo/ir/Dominance.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "test-dialect/patterns/DumpNotifications.h"
#include "test-dialect/patterns/SharedPatterns.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;
using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

namespace {

/// Whether whatever goes to `from` can go to `to` as well: branches must pass the same arguments, and all
/// values must still be there for who needs them.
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
  // The latest use comes first.
  for (size_t i = uses.size(); i-- > 0;)
    uses[i]->set(from);
  return result != WalkResult::Interrupt;
}

/// Leads whatever goes to an operation's first successor to its second one.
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

/// Whether copies of a region's blocks can stand before the block that holds the region.
bool canStandBefore(Region &region, Block *block) {
  if (!canHoldBlocks(block->getParentOp(), region))
    return false;
  if (region.empty() || !block->isEntryBlock() || !block->getParentOp()->isRegistered())
    return true;
  // The first copy takes over as the entry block.
  DominatorTree tree(region);
  return region.getArgumentTypes() == block->getArgumentTypes() &&
         !needsValuesOfParent(region.getParentOp()) &&
         std::all_of(region.begin(), region.end(), [&](Block &copied) {
           return !tree.isReachable(&copied) ||
                  findsItsValues(copied, [&](Block *other) { return tree.dominates(other, &copied); });
         });
}

/// Puts copies of an operation's blocks before the one that it stands in.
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

LogicalResult eraseOp(Operation *op, PatternRewriter &rewriter) {
  if (!canBeErased(op))
    return failure();
  rewriter.eraseOp(op);
  return success();
}

/// Makes an operation lead back to its own block. A strict driver gets to see it only when it is not too
/// strict.
LogicalResult changeImplicitly(Operation *op, PatternRewriter &rewriter) {
  if (op->getNumSuccessors() == 0 || op->getSuccessor(0) == op->getBlock())
    return failure();
  rewriter.modifyOpInPlace(op, [&] { op->setSuccessor(op->getBlock(), 0); });
  return success();
}

LogicalResult inlineBlocksIntoParent(Operation *op, PatternRewriter &rewriter) {
  bool changed = false;
  for (Region &region : op->getRegions())
    // There are no values for arguments, and nothing can follow a terminator. What a block needs of later
    // ones stays behind.
    while (!region.empty() && region.front().getNumArguments() == 0 &&
           (region.front().empty() || !endsItsBlock(&region.front().back())) &&
           findsItsValues(region.front(), [](Block *) { return false; }) &&
           keepsMeaningIn(region, op->getParentOp())) {
      rewriter.inlineBlockBefore(&region.front(), op);
      changed = true;
    }
  return success(changed);
}

/// Doubles an operation once: neither it nor the new one is doubled again.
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
  /// Whether the driver starts from such operations.
  bool isListed = true;
};
constexpr StrictPattern strictPatterns[] = {
    {"test.change_block_op", changeBlock},
    {"test.clone_me", cloneOp},
    {"test.clone_region_before", cloneRegionBefore},
    {"test.erase_op", eraseOp},
    {"test.implicit_change_op", changeImplicitly, false},
    {"test.inline_blocks_into_parent", inlineBlocksIntoParent},
    {"test.insert_same_op", insertSameOp},
    {"test.move_before_parent_op", moveBeforeParentOp},
    {"test.replace_with_new_op", replaceWithNewOp},
    {"test.split_block_here", splitBlockHere},
};

/// Rewrites a list of operations, and others only as far as it is told to.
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
    // Stopping at a limit is no failure.
    static_cast<void>(applyOpPatternsGreedily(operations, std::move(patterns), config, &changed, &allErased));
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
