#include "pyxo/ir/Dominance.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/patterns/ConversionPatterns.h"
#include "test-dialect/patterns/Validity.h"

using namespace pyxo;
using namespace test;
using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

/// Converts the signature of the operation's region, then erases the operation.
static LogicalResult convertAndDropRegion(Operation *op, Operands, const TypeConverter *converter,
                                          ConversionPatternRewriter &rewriter) {
  if (op->getNumRegions() == 0 || op->getRegion(0).empty() || !canBeErased(op))
    return failure();
  Region &region = op->getRegion(0);
  TypeConverter::SignatureConversion conversion(region.getNumArguments());
  if (failed(converter->convertSignatureArgs(region.getArgumentTypes(), conversion)) ||
      failed(rewriter.convertRegionTypes(&region, *converter, &conversion)))
    return failure();
  rewriter.eraseOp(op);
  return success();
}

static LogicalResult dropOperands(Operation *op, Operands, const TypeConverter *,
                                  ConversionPatternRewriter &rewriter) {
  // The new operation is a terminator, so it must come last.
  if (op->getNextNode())
    return failure();
  rewriter.replaceOpWithNewOp<TestValidOp>(op, ValueRange());
  return success();
}

/// If an operand was converted to several values, casts them to one value of the old type.
static LogicalResult forwardOperands(Operation *op, OperandRanges operands, const TypeConverter *,
                                     ConversionPatternRewriter &rewriter) {
  dosk::SmallVector<Value, 4> values;
  for (unsigned i = 0; i < operands.size(); ++i)
    values.push_back(
        operands[i].size() == 1
            ? operands[i].front()
            : Value(rewriter.create<TestCastOp>(op->getLoc(), op->getOperand(i).getType(), operands[i])
                        ->getResult(0)));
  rewriter.replaceOpWithNewOp<TestValidOp>(op, ValueRange(values));
  return success();
}

/// Replaces an operation by one that has two results for each old result.
static Operation *doubleResults(Operation *op, dosk::StringRef name, ConversionPatternRewriter &rewriter) {
  rewriter.setInsertionPointAfter(op);
  OperationState state(op->getLoc(), name);
  for (Type type : op->getResultTypes())
    state.addTypes({type, type});
  state.addAttributes(op->getAttrs());
  Operation *doubled = rewriter.create(state);
  dosk::SmallVector<ValueRange, 4> pairs;
  for (unsigned i = 0; i < op->getNumResults(); ++i)
    pairs.push_back(ValueRange(doubled->getResults()).slice(2 * i, 2));
  rewriter.replaceOpWithMultiple(op, pairs);
  return doubled;
}

static LogicalResult doubleResultsTwice(Operation *op, OperandRanges, const TypeConverter *,
                                        ConversionPatternRewriter &rewriter) {
  doubleResults(doubleResults(op, "test.step_1", rewriter), "test.legal_op", rewriter);
  return success();
}

/// Replaces each use of the first operand's value by two uses of the second operand's value. If `op` has the
/// attribute `conditional`, only replaces uses in operations with the attribute `replace_uses`.
static LogicalResult replaceValue(Operation *op, OperandRanges, const TypeConverter *,
                                  ConversionPatternRewriter &rewriter) {
  if (op->getNumOperands() < 2)
    return failure();
  Value replaced = op->getOperand(0);
  const Value twice[] = {op->getOperand(1), op->getOperand(1)};
  bool isConditional = op->hasAttr("conditional");
  auto isChosen = [&](OpOperand &use) { return !isConditional || use.getOwner()->hasAttr("replace_uses"); };
  Dominance dominance;
  bool comesInTime = true;
  // Replaces nothing, since the function always returns false. Only asks the rewriter which uses it would
  // replace.
  rewriter.replaceUsesWithIf(replaced, ValueRange(twice), [&](OpOperand &use) {
    comesInTime &= !isChosen(use) || dominance.isDefined(twice[0], use.getOwner());
    return false;
  });
  if (!comesInTime)
    return failure();
  rewriter.replaceUsesWithIf(replaced, ValueRange(twice), isChosen);
  rewriter.modifyOpInPlace(op, [&] {
    if (!op->hasAttr("trigger_rollback"))
      op->setAttr("is_legal", rewriter.getUnitAttr());
  });
  return success();
}

/// Makes all nested operations legal, then the operation itself.
static LogicalResult legalizeNestedFirst(Operation *op, OperandRanges, const TypeConverter *,
                                         ConversionPatternRewriter &rewriter) {
  for (Region &region : op->getRegions())
    if (failed(rewriter.legalize(&region)))
      return failure();
  rewriter.modifyOpInPlace(op, [&] { op->setAttr("is_legal", rewriter.getUnitAttr()); });
  return success();
}

namespace {

struct TestTypeConsumerOpPattern : OpConversionPattern<TestTypeConsumerOp> {
  using OpConversionPattern::OpConversionPattern;
  LogicalResult matchAndRewrite(TestTypeConsumerOp op, OpAdaptor,
                                ConversionPatternRewriter &rewriter) const final {
    rewriter.eraseOp(op);
    return success();
  }
};

/// Replaces each argument of the first block by two arguments, or by the operand of the operation, taken
/// twice.
struct TestConvertBlockArgs : OpConversionPattern<ConvertBlockArgsOp> {
  using OpConversionPattern::OpConversionPattern;
  LogicalResult matchAndRewrite(ConvertBlockArgsOp op, OpAdaptor adaptor,
                                ConversionPatternRewriter &rewriter) const final {
    if (op.getIsLegal() || op.getBody().empty())
      return failure();
    Block *entry = op.getBody().getEntryBlock();
    TypeConverter::SignatureConversion conversion(entry->getNumArguments());
    for (unsigned i = 0; i < entry->getNumArguments(); ++i) {
      Type type = entry->getArgument(i).getType();
      if (op.getReplaceWithOperand() && adaptor.getVal())
        conversion.remapInput(i, {adaptor.getVal(), adaptor.getVal()});
      else if (op.getDuplicate() && !op.getReplaceWithOperand())
        conversion.addInputs(i, {type, type});
      else
        return failure();
    }
    rewriter.modifyOpInPlace(op, [&] {
      rewriter.applySignatureConversion(entry, conversion, getTypeConverter());
      op.setIsLegal(true);
    });
    return success();
  }
};

}  // namespace

void test::addOneToManyConversions(RewritePatternSet &patterns, const TypeConverter &converter) {
  addConversions(patterns,
                 {{"TestDropOpSignatureConversion", "test.drop_region_op", convertAndDropRegion},
                  {"TestDropAndReplaceInvalidOp", "test.drop_operands_and_replace_with_valid", dropOperands},
                  {"TestPassthroughInvalidOp", "test.invalid", forwardOperands},
                  {"TestMultiple1ToNReplacement", "test.multiple_1_to_n_replacement", doubleResultsTwice},
                  {"TestValueReplace", "test.value_replace", replaceValue}},
                 &converter);
  patterns.add<TestTypeConsumerOpPattern>(converter, patterns.getContext());
  addConversions(patterns,
                 {{"TestPostOrderLegalization", "test.post_order_legalization", legalizeNestedFirst}},
                 &converter);
  patterns.add<TestConvertBlockArgs>(converter, patterns.getContext());
}
