/*
 * Converts an operation by forwarding its operands, with a type converter that widens i16 to i64
 * and keeps other types. The pattern receives operands that the converter has already mapped, and
 * a cast is built where a value of the wanted type doesn't exist yet. The conversion is partial,
 * and the replaced operation is the only one declared illegal.
 */
#include "pyxo/rewrite/DialectConversion.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;

namespace {

/// Replaces the result by the converted operand, whatever its type.
struct ForwardOperandPattern : OpConversionPattern<TestTypeChangerOp> {
  using OpConversionPattern::OpConversionPattern;
  dosk::LogicalResult matchAndRewrite(TestTypeChangerOp op, OpAdaptor adaptor,
                                      ConversionPatternRewriter &rewriter) const final {
    // The adaptor holds converted operands: for an i16 operand, an i64 value arrives here and
    // takes the place of the result.
    rewriter.replaceOp(op, adaptor.getOperands());
    return dosk::success();
  }
};

/// Tests materializations for values without uses.
struct TestTargetMaterializationWithNoUses : TestPass<TestTargetMaterializationWithNoUses> {
  static constexpr const char *argument = "test-target-materialization-with-no-uses";
  static constexpr const char *description =
      "Test a special case of target materialization in DialectConversion";

  void runOnOperation() override {
    TypeConverter converter;
    converter.addConversion([](Type type) { return type; });
    // Comes after the general rule so that it is asked first. It turns i16 into i64 and returns,
    // for example, i32 unchanged; types other than integers fall through to the general rule.
    converter.addConversion([](IntegerType type) -> Type {
      return type.getWidth() == 16 ? IntegerType::get(type.getContext(), 64) : type;
    });
    // Receives the wanted type and the values at hand, and bridges the two with a cast, for
    // example from i16 to i64.
    converter.addTargetMaterialization(
        [](OpBuilder &builder, Type type, ValueRange inputs, Location location) -> Value {
          return builder.create<TestCastOp>(location, type, inputs)->getResult(0);
        });

    RewritePatternSet patterns(getContext());
    patterns.add<ForwardOperandPattern>(converter, getContext());
    ConversionTarget target(getContext());
    target.addIllegalOp<TestTypeChangerOp>();
    if (failed(applyPartialConversion(getOperation(), target, std::move(patterns))))
      signalPassFailure();
  }
};

}  // namespace

namespace test {

void registerTestTargetMaterializationWithNoUses() {
  PassRegistration<TestTargetMaterializationWithNoUses>();
}

}  // namespace test
