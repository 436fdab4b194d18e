/*
 * Replaces one operation that is defined at run time by another, in a partial dialect conversion.
 * The pattern, the creation of the new operation and the legality rules all refer to operations by
 * their full name. These strings have to agree with each other, because no C++ type ties them
 * together.
 */
#include "pyxo/rewrite/DialectConversion.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;

namespace {

dosk::LogicalResult makeGeneric(Operation *op, PatternRewriter &rewriter) {
  // Keeps the operands, result types and attributes, so the old results can be replaced one for
  // one.
  Operation *generic = rewriter.create(op->getLoc(), "test.dynamic_generic", op->getOperands(),
                                       op->getResultTypes(), op->getAttrs());
  rewriter.replaceOp(op, ValueRange(generic->getResults()));
  return dosk::success();
}

/// Converts operations that are defined at run time.
struct TestRewriteDynamicOpDriver : TestPass<TestRewriteDynamicOpDriver> {
  static constexpr const char *argument = "test-rewrite-dynamic-op";
  static constexpr const char *description = "Test rewritting on dynamic operations";
  void getDependentDialects(DialectRegistry &registry) const override { registry.insert<TestDialect>(); }

  void addPatterns(RewritePatternSet &patterns) override {
    patterns.add("test.dynamic_one_operand_two_results", makeGeneric);
  }
  dosk::LogicalResult applyPatterns(const FrozenRewritePatternSet &patterns) override {
    ConversionTarget target(getContext());
    // Being illegal forces the operation through the pattern, while the legal replacement is
    // accepted as it is.
    target.setOpAction("test.dynamic_one_operand_two_results", ConversionTarget::LegalizationAction::Illegal);
    target.setOpAction("test.dynamic_generic", ConversionTarget::LegalizationAction::Legal);
    return applyPartialConversion(getOperation(), target, patterns);
  }
};

}  // namespace

namespace test {

void registerTestRewriteDynamicOpDriver() { PassRegistration<TestRewriteDynamicOpDriver>(); }

}  // namespace test
