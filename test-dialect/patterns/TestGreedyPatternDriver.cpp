#include "pyxo/dialects/arith/ArithOps.h"
#include "pyxo/ir/Matchers.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/ops/Folding.h"
#include "test-dialect/ops/Patterns.h"
#include "test-dialect/ops/Regions.h"
#include "test-dialect/patterns/SharedPatterns.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;
using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

namespace {

/// Replaces an anchor by an operation that folds when it is created.
LogicalResult createFolded(TestOpInPlaceFoldAnchor op, PatternRewriter &rewriter) {
  Value folded =
      rewriter.createOrFold<TestOpInPlaceFold>(op->getLoc(), rewriter.getI32Type(), op->getOperand(0));
  rewriter.replaceOp(op, ValueRange(folded));
  return success();
}

/// Creates a constant at the start of the block, before constants that the driver may have created.
LogicalResult castConstantAtBlockStart(TestCastOp op, PatternRewriter &rewriter) {
  if (!op->hasAttr("test_fold_before_previously_folded_op"))
    return failure();
  rewriter.setInsertionPointToStart(op->getBlock());
  auto constant = arith::ConstantOp::create(rewriter, op->getLoc(), rewriter.getBoolAttr(true));
  Value input = constant->getResult(0);
  rewriter.replaceOp(op,
                     TestCastOp::create(rewriter, op->getLoc(), rewriter.getI32Type(), ValueRange(input)));
  return success();
}

/// If the first operand is the result of another `TestCommutative2Op` whose second operand is a constant,
/// replaces `op` by this constant. Only matches after the operands were sorted, with constants last.
LogicalResult useInnerConstant(TestCommutative2Op op, PatternRewriter &rewriter) {
  auto inner = dyn_cast<TestCommutative2Op>(op->getOperand(0).getDefiningOp());
  if (!inner || !matchPattern(inner->getOperand(1), m_Constant()))
    return failure();
  Value constant = inner->getOperand(1);
  rewriter.replaceOp(op, ValueRange(constant));
  return success();
}

/// If the operation that defines the returned value of the region is marked, moves it in front of `op`.
LogicalResult hoistEligibleOps(OneRegionOp op, PatternRewriter &rewriter) {
  Region &region = op->getRegion(0);
  Operation *terminator = region.empty() || region.front().empty() ? nullptr : &region.front().back();
  Operation *given =
      terminator && terminator->getNumOperands() > 0 ? terminator->getOperand(0).getDefiningOp() : nullptr;
  if (!given || given->getParentOp() != op || !given->hasAttr("eligible"))
    return failure();
  return moveBeforeParentOp(given, rewriter);
}

LogicalResult makeOpEligible(Operation *op, PatternRewriter &rewriter) {
  if (op->hasAttr("eligible"))
    return failure();
  rewriter.modifyOpInPlace(op, [&] { op->setAttr("eligible", rewriter.getUnitAttr()); });
  return success();
}

/// Applies the dialect's patterns until none matches any more.
struct TestGreedyPatternDriver : TestPass<TestGreedyPatternDriver> {
  static constexpr const char *argument = "test-greedy-patterns";
  static constexpr const char *description = "Run test dialect patterns";

  Option<bool> useTopDownTraversal{*this, "top-down", "Seed the worklist in general top-down order", false};
  Option<int32_t> maxIterations{*this, "max-iterations", "Max. iterations in the GreedyRewriteConfig", 10};
  Option<bool> fold{*this, "fold", "Whether to fold", true};
  Option<bool> cseConstants{*this, "cse-constants", "Whether to CSE constants", true};

  void addPatterns(RewritePatternSet &patterns) override {
    populateWithGenerated(patterns);
    patterns.add(createFolded);
    addTestNamedPatternRule(patterns);
    patterns.add(castConstantAtBlockStart).add(useInnerConstant).add(hoistEligibleOps);
    patterns.add("foo.maybe_eligible_op", makeOpEligible).add(incrementIntAttribute);
  }

  LogicalResult applyPatterns(const FrozenRewritePatternSet &patterns) override {
    GreedyRewriteConfig config;
    config.useTopDownTraversal = useTopDownTraversal;
    config.maxIterations = maxIterations;
    config.enableFolding = fold;
    config.enableConstantCSE = cseConstants;
    // The pass succeeds even if a limit stopped the driver.
    (void)applyPatternsGreedily(getOperation(), patterns, config);
    return success();
  }
};

}  // namespace

namespace test {

void registerTestGreedyPatternDriver() { PassRegistration<TestGreedyPatternDriver>(); }

}  // namespace test
