#include "pyxo/rewrite/DialectConversion.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;

namespace {

/// Matches every operation, and erases those of the dialect `test`.
struct RemoveTestDialectOps : RewritePattern {
  explicit RemoveTestDialectOps(PYXOContext *context) : RewritePattern(MatchAnyOpTypeTag(), 1, context) {}
  dosk::LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const final {
    Dialect *dialect = op->getDialect();
    if (!dialect || dialect->getTypeID() != TypeID::get<TestDialect>())
      return dosk::failure();
    rewriter.eraseOp(op);
    return dosk::success();
  }
};

/// Runs a conversion in which the whole dialect `test` is illegal, with a pattern that matches any operation.
struct TestUnknownRootOpDriver : TestPass<TestUnknownRootOpDriver> {
  static constexpr const char *argument = "test-legalize-unknown-root-patterns";
  static constexpr const char *description =
      "Test public remapped value mechanism in ConversionPatternRewriter";

  void addPatterns(RewritePatternSet &patterns) override { patterns.add<RemoveTestDialectOps>(getContext()); }
  dosk::LogicalResult applyPatterns(const FrozenRewritePatternSet &patterns) override {
    ConversionTarget target(getContext());
    target.setDialectAction({"test"}, ConversionTarget::LegalizationAction::Illegal);
    return applyPartialConversion(getOperation(), target, patterns);
  }
};

}  // namespace

namespace test {

void registerTestUnknownRootOpDriver() { PassRegistration<TestUnknownRootOpDriver>(); }

}  // namespace test
