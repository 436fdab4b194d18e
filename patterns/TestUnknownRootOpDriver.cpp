/*
 * Erases the operations of the test dialect through partial conversion. The target declares the
 * whole dialect illegal, and a single pattern without a root operation handles whatever the driver
 * finds there.
 */
#include "dialect/TestDialect.h"
#include "patterns/PatternsTestPass.h"
#include "pyxo/rewrite/DialectConversion.h"

using namespace pyxo;
using namespace test;

namespace {

/// Is offered every operation, and erases those of the dialect.
struct RemoveTestDialectOps : RewritePattern {
  // The tag takes the place of an operation name, so matchAndRewrite has to filter by itself. The
  // 1 is the pattern's benefit.
  explicit RemoveTestDialectOps(PYXOContext *context) : RewritePattern(MatchAnyOpTypeTag(), 1, context) {}
  dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const final {
    Dialect *dialect = op->getDialect();
    // An unregistered operation may have no dialect, so the null check must come before getTypeID.
    if (!dialect || dialect->getTypeID() != TypeID::get<TestDialect>())
      return dosk::failure();
    rewriter.eraseOp(op);
    return dosk::success();
  }
};

/// Makes a whole dialect illegal, with a pattern that has no root.
struct TestUnknownRootOpDriver : PassWrapper<TestUnknownRootOpDriver, OperationPass<>> {
  dosk::StringRef getArgument() const override { return "test-legalize-unknown-root-patterns"; }
  dosk::StringRef getDescription() const override {
    return "Test public remapped value mechanism in ConversionPatternRewriter";
  }

  void runOnOperation() override {
    RewritePatternSet patterns(getContext());
    patterns.add<RemoveTestDialectOps>(getContext());
    ConversionTarget target(getContext());
    target.setDialectAction({"test"}, ConversionTarget::LegalizationAction::Illegal);
    // Operations of other dialects may stay, because the conversion is partial. It fails if an
    // operation of the test dialect cannot be legalized.
    if (failed(applyPartialConversion(getOperation(), target, std::move(patterns))))
      signalPassFailure();
  }
};

const PatternsTestPass<TestUnknownRootOpDriver> registration;

}  // namespace
