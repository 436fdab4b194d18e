#include "ops/Conversions.h"
#include "patterns/PatternsTestPass.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"

using namespace pyxo;
using namespace test;

/// Puts the first of two operands in the place of a cast for terminators, and the second for all others.
static dosk::LogicalResult replaceSelectively(TestCastOp cast, PatternRewriter &rewriter) {
  if (cast->getNumOperands() != 2)
    return dosk::failure();
  rewriter.replaceUsesWithIf(cast->getResult(0), cast->getOperand(0),
                             [](OpOperand &use) { return use.getOwner()->isKnownTerminator(); });
  rewriter.replaceOp(cast, ValueRange(cast->getOperand(1)));
  return dosk::success();
}

namespace {

/// Replaces a value for some users by one value and for the rest by another.
struct TestSelectiveReplacementPatternDriver
    : PassWrapper<TestSelectiveReplacementPatternDriver, OperationPass<>> {
  dosk::StringRef getArgument() const override { return "test-pattern-selective-replacement"; }
  dosk::StringRef getDescription() const override {
    return "Test selective replacement in the PatternRewriter";
  }

  void runOnOperation() override {
    RewritePatternSet patterns(getContext());
    patterns.add(replaceSelectively);
    // Stopping at a limit is no failure.
    static_cast<void>(applyPatternsGreedily(getOperation(), std::move(patterns)));
  }
};

const PatternsTestPass<TestSelectiveReplacementPatternDriver> registration;

}  // namespace
