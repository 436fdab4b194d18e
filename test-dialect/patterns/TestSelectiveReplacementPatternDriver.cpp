#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;

/// Replaces a cast by its first operand in terminators, and by its second operand everywhere else.
static dosk::LogicalResult replaceSelectively(TestCastOp cast, PatternRewriter &rewriter) {
  if (cast->getNumOperands() != 2)
    return dosk::failure();
  rewriter.replaceUsesWithIf(cast->getResult(0), cast->getOperand(0),
                             [](OpOperand &use) { return use.getOwner()->isKnownTerminator(); });
  rewriter.replaceOp(cast, ValueRange(cast->getOperand(1)));
  return dosk::success();
}

namespace {

/// Replaces a value by different values for different users.
struct TestSelectiveReplacementPatternDriver : TestPass<TestSelectiveReplacementPatternDriver> {
  static constexpr const char *argument = "test-pattern-selective-replacement";
  static constexpr const char *description = "Test selective replacement in the PatternRewriter";

  void addPatterns(RewritePatternSet &patterns) override { patterns.add(replaceSelectively); }
};

}  // namespace

namespace test {

void registerTestSelectiveReplacementPatternDriver() {
  PassRegistration<TestSelectiveReplacementPatternDriver>();
}

}  // namespace test
