#include "pyxo/dialects/arith/ArithOps.h"
#include "pyxo/ir/ConstantFolding.h"
#include "pyxo/ir/Matchers.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "test-dialect/ops/TypeRelations.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;
using dosk::APFloat;
using dosk::APInt;
using dosk::LogicalResult;

/// Returns -1, 0 or 1. For NaN, returns 1.
static APInt getSign(const APFloat &value) {
  std::partial_ordering order = value.compare(APFloat(0.0f));
  return APInt(32, static_cast<uint64_t>(order < 0 ? -1 : order == 0 ? 0 : 1), true);
}

static APInt isLess(const APFloat &left, const APFloat &right) { return APInt(1, left.compare(right) < 0); }

static LogicalResult replaceByConstant(Operation *op, Attribute value, PatternRewriter &rewriter) {
  auto typed = dyn_cast<TypedAttr>(value);
  if (!typed)
    return dosk::failure();
  rewriter.replaceOpWithNewOp<arith::ConstantOp>(op, typed);
  return dosk::success();
}

static LogicalResult foldSign(SignOp op, PatternRewriter &rewriter) {
  if (op->getNumOperands() != 1 || op->getNumResults() != 1)
    return dosk::failure();
  Attribute operand = getConstantValue(op->getOperand(0));
  return replaceByConstant(op, constFoldUnaryOp(operand, op->getResult(0).getType(), getSign), rewriter);
}

static LogicalResult foldLessThan(LessThanOp op, PatternRewriter &rewriter) {
  if (op->getNumOperands() != 2 || op->getNumResults() != 1)
    return dosk::failure();
  Attribute left = getConstantValue(op->getOperand(0));
  Attribute right = getConstantValue(op->getOperand(1));
  return replaceByConstant(op, constFoldBinaryOp(left, right, op->getResult(0).getType(), isLess), rewriter);
}

namespace {

/// Folds operations that take floats and return integers.
struct TestFoldTypeConvertingOp : TestPass<TestFoldTypeConvertingOp> {
  static constexpr const char *argument = "test-fold-type-converting-op";
  static constexpr const char *description =
      "Test helper functions for folding ops whose input and output types differ, e.g. float comparisons of "
      "the form `(f32, f32) -> i1`.";

  void addPatterns(RewritePatternSet &patterns) override { patterns.add(foldSign).add(foldLessThan); }
  dosk::LogicalResult applyPatterns(const FrozenRewritePatternSet &patterns) override {
    return applyPatternsGreedily(getOperation(), patterns);
  }
};

}  // namespace

namespace test {

void registerTestFoldTypeConvertingOp() { PassRegistration<TestFoldTypeConvertingOp>(); }

}  // namespace test
