/*
 * Registers a test pass that walks over a program and offers its operations to a set of patterns:
 * shared ones, and two defined here that move an operation behind its parent or erase a first
 * block. These two return success only if they changed something. The pass itself succeeds whether
 * or not a pattern matched, so a test has to look at the resulting program.
 */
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

/// Moves an operation behind its parent, then behind as many following operations as "advance" says.
LogicalResult moveAfterParentOp(Operation *op, PatternRewriter &rewriter) {
  if (!canMoveAfterParent(op))
    return failure();
  Operation *previous = op->getParentOp();
  auto advance = op->getAttrOfType<IntegerAttr>("advance");
  // With "advance" = 2, the operation lands behind the second operation after its parent. A
  // missing, zero or negative value puts it directly behind the parent. Walking past the end of
  // the block gives null, which fails below.
  for (int64_t steps = advance ? advance.getInt() : 0; steps > 0 && previous; --steps)
    previous = previous->getNextNode();
  // Nothing may follow an operation that ends its block.
  if (!previous || previous->isKnownTerminator() || previous->hasSuccessors())
    return failure();
  rewriter.moveOpAfter(op, previous);
  return success();
}

LogicalResult eraseFirstBlock(Operation *op, PatternRewriter &rewriter) {
  for (Region &region : op->getRegions()) {
    if (region.empty())
      continue;
    // The rewriter doesn't erase a block that is still a successor.
    Block *first = &region.front();
    rewriter.eraseBlock(first);
    // Compares only addresses, because `first` may already be gone.
    return success(region.empty() || &region.front() != first);
  }
  return failure();
}

/// Visits each operation once and applies patterns to it.
struct TestWalkPatternDriver : TestPass<TestWalkPatternDriver> {
  static constexpr const char *argument = "test-walk-pattern-rewrite-driver";
  static constexpr const char *description = "Run test walk pattern rewrite driver";

  Option<bool> dumpNotifications{*this, "dump-notifications", "Print rewrite listener notifications", false};

  void addPatterns(RewritePatternSet &patterns) override {
    patterns.add(incrementIntAttribute)
        .add("test.move_before_parent_op", moveBeforeParentOp)
        .add("test.move_after_parent_op", moveAfterParentOp)
        .add("test.clone_me", cloneOp)
        .add("test.replace_with_new_op", replaceWithNewOp)
        .add("test.erase_first_block", eraseFirstBlock);
  }

  LogicalResult applyPatterns(const FrozenRewritePatternSet &patterns) override {
    DumpNotifications listener;
    walkAndApplyPatterns(getOperation(), patterns, dumpNotifications ? &listener : nullptr);
    return success();
  }
};

}  // namespace

namespace test {

void registerTestWalkPatternDriver() { PassRegistration<TestWalkPatternDriver>(); }

}  // namespace test
