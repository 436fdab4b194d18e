#include "test-dialect/ops/ControlFlow.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/ops/Properties.h"
#include "test-dialect/patterns/ConversionPatterns.h"
#include "test-dialect/patterns/Validity.h"

using namespace pyxo;
using namespace test;
using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

/// Moves or copies the blocks of an operation to the end of the region that contains the operation.
static LogicalResult moveBlocksOut(Operation *op, Operands, const TypeConverter *,
                                   ConversionPatternRewriter &rewriter) {
  Operation *parent = op->getParentOp();
  if (op->getNumRegions() == 0 || !parent || !canHoldBlocks(parent, op->getRegion(0)) || !canBeErased(op))
    return failure();
  Region &region = op->getRegion(0);
  Region &destination = *op->getParentRegion();
  if (op->getDiscardableAttr("legalizer.should_clone"))
    rewriter.cloneRegionBefore(region, destination, nullptr);
  else
    rewriter.inlineRegionBefore(region, destination, nullptr);
  if (op->getDiscardableAttr("legalizer.erase_old_blocks"))
    while (!region.empty())
      rewriter.eraseBlock(&region.front());
  rewriter.eraseOp(op);
  return success();
}

/// Prepares the state of an operation that can replace `op`. Adds the given operands, the result types of
/// `op`, and a region with the blocks of `op`.
static void moveBlocksToState(Operation *op, Operands operands, OperationState &state,
                              ConversionPatternRewriter &rewriter) {
  state.addOperands(ValueRange(operands));
  state.addTypes(op->getResultTypes());
  rewriter.inlineRegionBefore(op->getRegion(0), *state.addRegion(), nullptr);
}

/// Converts all arguments of the first block to f64, while the block's region belongs to no operation.
static LogicalResult convertDetachedSignature(Operation *op, Operands operands, const TypeConverter *,
                                              ConversionPatternRewriter &rewriter) {
  if (op->getNumRegions() != 1 || op->getRegion(0).empty())
    return failure();
  OperationState state(op->getLoc(), "test.legal_op");
  moveBlocksToState(op, operands, state, rewriter);
  Block *entry = state.regions.front()->getEntryBlock();
  TypeConverter::SignatureConversion conversion(entry->getNumArguments());
  for (unsigned i = 0; i < entry->getNumArguments(); ++i)
    conversion.addInputs(i, {rewriter.getF64Type()});
  rewriter.applySignatureConversion(entry, conversion);
  rewriter.replaceOp(op, ValueRange(rewriter.create(state)->getResults()));
  return success();
}

static LogicalResult moveDetachedBlocks(Operation *op, Operands operands, const TypeConverter *,
                                        ConversionPatternRewriter &rewriter) {
  if (op->getNumRegions() != 1)
    return failure();
  OperationState state(op->getLoc(), "test.illegal_op_created_after_move");
  moveBlocksToState(op, operands, state, rewriter);
  rewriter.replaceOp(op, ValueRange(rewriter.create(state)->getResults()));
  return success();
}

static LogicalResult buildRegion(Operation *op, PatternRewriter &rewriter) {
  OperationState state(op->getLoc(), "test.region");
  state.addRegion();
  Operation *created = rewriter.create(state);
  rewriter.createBlock(&created->getRegion(0))->addArgument(rewriter.getI64Type(), rewriter.getUnknownLoc());
  rewriter.create<ILLegalOpF>(op->getLoc(), rewriter.getI32Type());
  rewriter.create<TestValidOp>(op->getLoc(), ValueRange());
  rewriter.eraseOp(op);
  return success();
}

static LogicalResult createBlock(Operation *op, PatternRewriter &rewriter, bool isIllegal) {
  if (!op->getParentRegion())
    return failure();
  Type i32 = rewriter.getI32Type();
  rewriter.createBlock(op->getParentRegion(), nullptr, {i32, i32}, {op->getLoc(), op->getLoc()});
  if (isIllegal)
    rewriter.create<ILLegalOpF>(op->getLoc(), i32);
  rewriter.create<TerminatorOp>(op->getLoc());
  rewriter.eraseOp(op);
  return success();
}

/// Inserts an illegal operation into the second block, then erases the block.
static LogicalResult eraseSecondBlock(Operation *op, Operands, const TypeConverter *,
                                      ConversionPatternRewriter &rewriter) {
  if (op->getNumRegions() == 0 || op->getRegion(0).empty() || op->getRegion(0).hasOneBlock())
    return failure();
  Block *second = op->getRegion(0).front().getNextNode();
  rewriter.setInsertionPointToStart(second);
  rewriter.create<ILLegalOpF>(op->getLoc(), rewriter.getF32Type());
  rewriter.eraseBlock(second);
  rewriter.modifyOpInPlace(op, [] {});
  return success();
}

static LogicalResult createNestedOps(Operation *op, PatternRewriter &rewriter) {
  rewriter.replaceOpWithNewOp<IllegalOpWithRegion>(op);
  return success();
}

static LogicalResult hoist(Operation *op, Operands, const TypeConverter *,
                           ConversionPatternRewriter &rewriter) {
  if (!op->getParentOp() || !op->getParentOp()->getBlock())
    return failure();
  rewriter.moveOpBefore(op, op->getParentOp());
  rewriter.replaceOpWithNewOp<ILLegalOpF>(op, rewriter.getF32Type());
  return success();
}

static LogicalResult modifyProperties(Operation *op, Operands, const TypeConverter *,
                                      ConversionPatternRewriter &rewriter) {
  if (!op->hasAttr("modify_inplace"))
    return failure();
  rewriter.modifyOpInPlace(op, [&] { TestOpWithProperties(op).setA(42); });
  return success();
}

void test::addRegionConversions(RewritePatternSet &patterns) {
  addConversions(
      patterns,
      {{"TestRegionRewriteBlockMovement", "test.region", moveBlocksOut},
       {"TestDetachedSignatureConversion", "test.detached_signature_conversion", convertDetachedSignature},
       {"TestRegionRewriteUndo", "test.region_builder", buildRegion},
       {"TestCreateBlock", "test.create_block",
        [](Operation *op, PatternRewriter &rewriter) { return createBlock(op, rewriter, false); }},
       {"TestCreateIllegalBlock", "test.create_illegal_block",
        [](Operation *op, PatternRewriter &rewriter) { return createBlock(op, rewriter, true); }},
       {"TestUndoBlockErase", "test.undo_block_erase", eraseSecondBlock},
       {"TestNestedOpCreationUndoRewrite", "test.illegal_op_with_region_anchor", createNestedOps},
       {"TestUndoMoveOpBefore", "test.hoist_me", hoist},
       {"TestUndoPropertiesModification", "test.with_properties", modifyProperties},
       {"TestUndoMoveDetachedBlock", "test.undo_detached_block_move", moveDetachedBlocks}});
}
