#include "pyxo/dialects/arith/ArithOps.h"
#include "test-dialect/ops/ControlFlow.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/patterns/ConversionPatterns.h"
#include "test-dialect/patterns/Validity.h"

using namespace pyxo;
using namespace test;
using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

static Type getFirstResultType(Operation *op) {
  return op->getNumResults() == 0 ? Type() : op->getResult(0).getType();
}

/// Creates a `test.return` with all the values that replace the f32 operand.
static LogicalResult splitReturnType(Operation *op, OperandRanges operands, const TypeConverter *,
                                     ConversionPatternRewriter &rewriter) {
  if (op->getNumOperands() != 1 || !isa<Float32Type>(op->getOperand(0).getType()))
    return failure();
  rewriter.replaceOpWithNewOp<TestReturnOp>(op, operands[0]);
  return success();
}

static LogicalResult makeI32ProducerF32(Operation *op, Operands, const TypeConverter *,
                                        ConversionPatternRewriter &rewriter) {
  Type type = getFirstResultType(op);
  if (!type || !type.isSignlessInteger(32))
    return failure();
  rewriter.replaceOpWithNewOp<TestTypeProducerOp>(op, rewriter.getF32Type());
  return success();
}

static LogicalResult makeF32ProducerF64(Operation *op, Operands, const TypeConverter *,
                                        ConversionPatternRewriter &rewriter) {
  Type type = getFirstResultType(op);
  if (!type || !isa<Float32Type>(type))
    return rewriter.notifyMatchFailure(op, "expected single f32 operand");
  rewriter.replaceOpWithNewOp<TestTypeProducerOp>(op, rewriter.getF64Type());
  return success();
}

/// Creates an operation that is never legal.
static LogicalResult makeProducerBF16(Operation *op, Operands, const TypeConverter *,
                                      ConversionPatternRewriter &rewriter) {
  rewriter.replaceOpWithNewOp<TestTypeProducerOp>(op, Type(BFloat16Type::get(op->getContext())));
  return success();
}

static LogicalResult updateConsumerType(Operation *op, Operands operands, const TypeConverter *,
                                        ConversionPatternRewriter &rewriter) {
  if (operands.empty() || !isa<Float64Type>(operands[0].getType()))
    return failure();
  rewriter.replaceOpWithNewOp<TestTypeConsumerOp>(op, operands[0]);
  return success();
}

/// Replaces an operation, then replaces the new one as well.
static LogicalResult replaceNonRoot(Operation *op, PatternRewriter &rewriter) {
  Type type = getFirstResultType(op);
  if (!type || endsItsBlock(op))
    return failure();
  Operation *illegal = rewriter.create<ILLegalOpF>(op->getLoc(), type);
  Operation *legal = rewriter.create<LegalOpB>(op->getLoc(), type);
  rewriter.replaceOp(op, illegal);
  rewriter.replaceOp(illegal, legal);
  return success();
}

namespace {

/// Lowers "depth" by 1, in place. The conversion repeats this until "depth" is 0, so the pattern declares
/// that its recursion ends.
struct TestBoundedRecursiveRewrite : OpRewritePattern<TestRecursiveRewriteOp> {
  explicit TestBoundedRecursiveRewrite(PYXOContext *context) : OpRewritePattern(context) {
    setHasBoundedRewriteRecursion();
  }
  LogicalResult matchAndRewrite(TestRecursiveRewriteOp op, PatternRewriter &rewriter) const final {
    rewriter.modifyOpInPlace(op, [&] {
      op->setAttr("depth", rewriter.getI64IntegerAttr(static_cast<int64_t>(op.getDepth() - 1)));
    });
    return success();
  }
};

}  // namespace

static LogicalResult eraseWithProducer(Operation *op, PatternRewriter &rewriter) {
  Operation *producer = op->getNumOperands() == 0 ? nullptr : op->getOperand(0).getDefiningOp();
  if (!producer)
    return failure();
  rewriter.eraseOp(op);
  rewriter.eraseOp(producer);
  return success();
}

/// Creates an operation whose legality the target doesn't define.
static LogicalResult createUnknownOp(Operation *op, PatternRewriter &rewriter) {
  auto constant = rewriter.create<arith::ConstantOp>(op->getLoc(), TypedAttr(rewriter.getI32IntegerAttr(0)));
  rewriter.replaceOpWithNewOp<LegalOpC>(op, Value(constant->getResult(0)));
  return success();
}

static LogicalResult eraseOp(Operation *op, Operands, const TypeConverter *,
                             ConversionPatternRewriter &rewriter) {
  if (!canBeErased(op))
    return failure();
  rewriter.eraseOp(op);
  return success();
}

static LogicalResult replaceWithValidProducer(Operation *op, Operands, const TypeConverter *,
                                              ConversionPatternRewriter &rewriter) {
  auto type = op->getAttrOfType<TypeAttr>("type");
  if (!type || isa<TokenType>(type.getValue()) || endsItsBlock(op))
    return failure();
  rewriter.replaceOpWithNewOp<TestValidProducerOp>(op, type.getValue());
  return success();
}

/// Two patterns use this function, one with a converter and one without. The attribute "with_converter"
/// decides which of them matches the operation.
static LogicalResult replaceWithValidConsumer(Operation *op, Operands operands,
                                              const TypeConverter *converter,
                                              ConversionPatternRewriter &rewriter) {
  if (operands.empty() || isa<TokenType>(operands[0].getType()) ||
      op->hasAttr("with_converter") != (converter != nullptr) || endsItsBlock(op))
    return failure();
  rewriter.replaceOpWithNewOp<TestValidConsumerOp>(op, operands[0]);
  return success();
}

static LogicalResult consumeAll(Operation *op, OperandRanges operands, const TypeConverter *,
                                ConversionPatternRewriter &rewriter) {
  // The new operation is a terminator, so it must be the last one in its block.
  if (op->getNumOperands() != 1 || isa<TokenType>(op->getOperand(0).getType()) || op->getNextNode())
    return failure();
  rewriter.replaceOpWithNewOp<TestValidOp>(op, operands[0]);
  return success();
}

static const ConversionFunction producerF32ToF64 = {"TestChangeProducerTypeF32ToF64", "test.type_producer",
                                                    makeF32ProducerF64};
static const ConversionFunction consumerUpdate = {"TestUpdateConsumerType", "test.type_consumer",
                                                  updateConsumerType};
static const ConversionFunction validConsumer = {
    "TestReplaceWithValidConsumer", "test.replace_with_valid_consumer", replaceWithValidConsumer};

void test::addProducerF32ToF64(RewritePatternSet &patterns) { addConversions(patterns, {producerF32ToF64}); }
void test::addUpdateConsumerType(RewritePatternSet &patterns) { addConversions(patterns, {consumerUpdate}); }

void test::addReplacementConversions(RewritePatternSet &patterns, const TypeConverter &converter) {
  addConversions(patterns,
                 {{"TestSplitReturnType", "test.return", splitReturnType},
                  {"TestChangeProducerTypeI32ToF32", "test.type_producer", makeI32ProducerF32},
                  producerF32ToF64,
                  {"TestChangeProducerTypeF32ToInvalid", "test.type_producer", makeProducerBF16, 10},
                  consumerUpdate,
                  {"TestNonRootReplacement", "test.replace_non_root", replaceNonRoot}});
  patterns.add<TestBoundedRecursiveRewrite>(patterns.getContext());
  addConversions(patterns, {{"TestReplaceEraseOp", "test.blackhole", eraseWithProducer},
                            {"TestCreateUnregisteredOp", "test.illegal_op_g", createUnknownOp},
                            {"TestEraseOp", "test.erase_op", eraseOp},
                            {"TestReplaceWithValidProducer", "test.replace_with_valid_producer",
                             replaceWithValidProducer},
                            validConsumer,
                            {"TestRepetitive1ToNConsumer", "test.repetitive_1_to_n_consumer", consumeAll}});
  addConversions(patterns, {validConsumer}, &converter);
}
