#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/ir/BuiltinOps.h"
#include "test-dialect/ops/ControlFlow.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/ops/Regions.h"
#include "test-dialect/patterns/ConversionPatterns.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;
using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

/// Whether the first region begins with two blocks, and the last operation of the first block has an operand
/// for each argument of the second.
static bool canMergeFirstBlocks(Operation *op) {
  if (op->getNumRegions() == 0 || op->getRegion(0).empty() || op->getRegion(0).hasOneBlock())
    return false;
  Block &first = op->getRegion(0).front();
  return !first.empty() && first.back().getNumOperands() == first.getNextNode()->getNumArguments();
}

static LogicalResult mergeBlocks(Operation *op, Operands, const TypeConverter *,
                                 ConversionPatternRewriter &rewriter) {
  if (!canMergeFirstBlocks(op))
    return failure();
  Block *first = &op->getRegion(0).front();
  dosk::SmallVector<Value, 4> arguments(first->back().getOperands().begin(),
                                        first->back().getOperands().end());
  rewriter.eraseOp(&first->back());
  rewriter.mergeBlocks(first->getNextNode(), first, ValueRange(arguments));
  // Reports that `op` has changed, too. The changes above were only reported for the blocks.
  rewriter.modifyOpInPlace(op, [] {});
  return success();
}

/// Inserts an illegal operation into the second block, then merges both blocks.
static LogicalResult mergeIllegalBlocks(Operation *op, Operands operands, const TypeConverter *converter,
                                        ConversionPatternRewriter &rewriter) {
  if (!canMergeFirstBlocks(op))
    return failure();
  rewriter.setInsertionPointToStart(op->getRegion(0).front().getNextNode());
  rewriter.create<ILLegalOpF>(op->getLoc(), rewriter.getF32Type());
  return mergeBlocks(op, operands, converter, rewriter);
}

/// Replaces an operation by its body, if it is nested in an operation of the same class.
static LogicalResult inlineIntoParent(Operation *op, Operands, const TypeConverter *,
                                      ConversionPatternRewriter &rewriter) {
  if (!op->getParentOfType<SingleBlockImplicitTerminatorOp>() || op->getNumRegions() == 0 ||
      !op->getRegion(0).hasOneBlock() || op->getRegion(0).front().empty() ||
      op->getRegion(0).getNumArguments() != 0)
    return failure();
  Block *body = &op->getRegion(0).front();
  Operation *terminator = body->getTerminator();
  rewriter.inlineBlockBefore(body, op);
  rewriter.eraseOp(terminator);
  rewriter.eraseOp(op);
  return success();
}

namespace {

/// Merges blocks in a dialect conversion, which has to undo some of the merges.
struct TestMergeBlocksPatternDriver : TestPass<TestMergeBlocksPatternDriver> {
  static constexpr const char *argument = "test-merge-blocks";
  static constexpr const char *description = "Test Merging operation in ConversionPatternRewriter";

  void addPatterns(RewritePatternSet &patterns) override {
    addConversions(patterns,
                   {{"TestMergeBlock", "test.merge_blocks", mergeBlocks},
                    {"TestUndoBlocksMerge", "test.undo_blocks_merge", mergeIllegalBlocks},
                    {"TestMergeSingleBlockOps", "test.SingleBlockImplicitTerminator", inlineIntoParent}});
  }

  LogicalResult applyPatterns(const FrozenRewritePatternSet &patterns) override {
    ConversionTarget target(getContext());
    target.addLegalOp<func::FuncOp, ModuleOp, TerminatorOp, TestTypeConsumerOp, TestTypeProducerOp,
                      TestReturnOp>();
    target.addIllegalOp<ILLegalOpF>();
    target.addDynamicallyLegalOp<TestMergeBlocksOp>(
        [](TestMergeBlocksOp op) { return op->getRegion(0).hasOneBlock(); });
    target.addDynamicallyLegalOp<TestBranchOp>(
        [](TestBranchOp op) { return static_cast<bool>(op->getParentOfType<TestMergeBlocksOp>()); });
    target.addDynamicallyLegalOp<SingleBlockImplicitTerminatorOp>([](SingleBlockImplicitTerminatorOp op) {
      return !op->getParentOfType<SingleBlockImplicitTerminatorOp>();
    });

    dosk::SetVector<Operation *> unlegalized;
    ConversionConfig config;
    config.unlegalizedOps = &unlegalized;
    // The pass succeeds even if the conversion fails. Remarks show what isn't legal.
    (void)applyPartialConversion(getOperation(), target, patterns, config);
    remarkOn(unlegalized, "is not legalizable");
    return success();
  }
};

}  // namespace

namespace test {

void registerTestMergeBlocksPatternDriver() { PassRegistration<TestMergeBlocksPatternDriver>(); }

}  // namespace test
