/*
 * Replaces one dynamic operation by another through partial dialect conversion. Neither has a C++
 * class here, so the pattern, the target and the new operation all go by name.
 */
#include "dialect/TestDialect.h"
#include "patterns/PatternsTestPass.h"
#include "pyxo/rewrite/DialectConversion.h"

using namespace pyxo;
using namespace test;

namespace {

// Operands, result types and attributes carry over unchanged. The equal number of results is what
// lets replaceOp pair old and new ones.
dosk::LogicalResult makeGeneric(Operation *op, PatternRewriter &rewriter) {
  Operation *generic = rewriter.create(op->getLoc(), "test.dynamic_generic", op->getOperands(),
                                       op->getResultTypes(), op->getAttrs());
  rewriter.replaceOp(op, ValueRange(generic->getResults()));
  return dosk::success();
}

/// Converts operations that are defined while the program runs.
struct TestRewriteDynamicOpDriver : PassWrapper<TestRewriteDynamicOpDriver, OperationPass<>> {
  dosk::StringRef getArgument() const override { return "test-rewrite-dynamic-op"; }
  dosk::StringRef getDescription() const override { return "Test rewritting on dynamic operations"; }
  void getDependentDialects(DialectRegistry &registry) const override { registry.insert<TestDialect>(); }

  void runOnOperation() override {
    RewritePatternSet patterns(getContext());
    patterns.add("test.dynamic_one_operand_two_results", makeGeneric);
    ConversionTarget target(getContext());
    // Illegal forces the rewrite, and Legal lets its product stay. Operations not mentioned may
    // remain, so the pass fails only if an illegal one is left.
    target.setOpAction("test.dynamic_one_operand_two_results", ConversionTarget::LegalizationAction::Illegal);
    target.setOpAction("test.dynamic_generic", ConversionTarget::LegalizationAction::Legal);
    if (failed(applyPartialConversion(getOperation(), target, std::move(patterns))))
      signalPassFailure();
  }
};

const PatternsTestPass<TestRewriteDynamicOpDriver> registration;

}  // namespace
