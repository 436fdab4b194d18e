/*
 * Runs a full dialect conversion in which patterns ask the rewriter for the converted form of a
 * value instead of taking it from their adaptor. The pass sets up a type converter that keeps
 * every type, gathers the local patterns and those of two helpers, and states legality so that an
 * operation becomes legal once it is rewritten. Producers must yield f64, consumers must take f64,
 * and `OneVResOneVOperandOp1` must have more than one operand. If the conversion fails, so does
 * the pass.
 */
#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/ir/BuiltinOps.h"
#include "test-dialect/ops/ControlFlow.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/ops/ValueGroups.h"
#include "test-dialect/patterns/ConversionPatterns.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;
using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

namespace {

/// Asks twice for the converted operand, and uses both values.
struct OneVResOneVOperandOp1Converter : OpConversionPattern<OneVResOneVOperandOp1> {
  using OpConversionPattern::OpConversionPattern;
  LogicalResult matchAndRewrite(OneVResOneVOperandOp1 op, OpAdaptor,
                                ConversionPatternRewriter &rewriter) const final {
    if (op->getNumOperands() == 0)
      return failure();
    // Both entries look up the same operand, so an operation on (%a) becomes one on (%b, %b),
    // where %b is the converted %a. Having two operands makes the replacement legal for the pass's
    // target, so this pattern isn't needed again on its own output.
    const Value remapped[] = {rewriter.getRemappedValue(op->getOperand(0)),
                              rewriter.getRemappedValue(op->getOperand(0))};
    if (!remapped[0] || !remapped[1])
      return failure();
    rewriter.replaceOpWithNewOp<OneVResOneVOperandOp1>(op, op->getResultTypes(), ValueRange(remapped));
    return success();
  }
};

/// Moves the operations of a region in front of its parent, and replaces the results of the parent by the
/// returned values.
struct TestRemapValueInRegion : OpConversionPattern<TestRemappedValueRegionOp> {
  using OpConversionPattern::OpConversionPattern;
  LogicalResult matchAndRewrite(TestRemappedValueRegionOp op, OpAdaptor,
                                ConversionPatternRewriter &rewriter) const final {
    Region &region = op->getRegion(0);
    if (!region.hasOneBlock() || region.front().empty() || region.getNumArguments() != 0)
      return failure();
    Block *body = &region.front();
    // Has to be fetched before the inlining, which moves the terminator out of the block and in
    // front of `op`.
    Operation *terminator = body->getTerminator();
    rewriter.inlineBlockBefore(body, op);

    // The terminator's operands may belong to operations that were already replaced, so the
    // results of `op` must be their converted forms rather than the operands themselves.
    dosk::SmallVector<Value, 4> results;
    if (failed(rewriter.getRemappedValues(terminator->getOperands(), results)))
      return failure();
    // After the inlining the terminator stands in the middle of the parent's block, where it must
    // not stay.
    rewriter.eraseOp(terminator);
    rewriter.replaceOp(op, ValueRange(results));
    return success();
  }
};

/// Tests that patterns can ask a conversion for converted values.
struct TestRemappedValue : TestPass<TestRemappedValue> {
  static constexpr const char *argument = "test-remapped-value";
  static constexpr const char *description =
      "Test public remapped value mechanism in ConversionPatternRewriter";

  void runOnOperation() override {
    TypeConverter converter;
    converter.addConversion([](Float32Type type) -> Type { return Float64Type::get(type.getContext()); });
    // Keeps every type. The rule added last is tried first, so the rule above is never used.
    converter.addConversion([](Type type) { return type; });

    RewritePatternSet patterns(getContext());
    patterns.add<OneVResOneVOperandOp1Converter>(getContext());
    addProducerF32ToF64(patterns);
    addUpdateConsumerType(patterns);
    patterns.add<TestRemapValueInRegion>(converter, getContext());

    ConversionTarget target(getContext());
    target.addLegalOp<ModuleOp, func::FuncOp, TestReturnOp>();
    target.addDynamicallyLegalOp<TestTypeProducerOp>(
        [](TestTypeProducerOp op) { return isa<Float64Type>(op->getResult(0).getType()); });
    target.addDynamicallyLegalOp<TestTypeConsumerOp>(
        [](TestTypeConsumerOp op) { return isa<Float64Type>(op->getOperand(0).getType()); });
    target.addDynamicallyLegalOp<OneVResOneVOperandOp1>(
        [](OneVResOneVOperandOp1 op) { return op->getNumOperands() > 1; });
    if (failed(applyFullConversion(getOperation(), target, std::move(patterns))))
      signalPassFailure();
  }
};

}  // namespace

namespace test {

void registerTestRemappedValue() { PassRegistration<TestRemappedValue>(); }

}  // namespace test
