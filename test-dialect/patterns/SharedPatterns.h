#pragma once

#include "pyxo/rewrite/PatternRewriter.h"
#include "test-dialect/ops/AttributeConstraints.h"

// Patterns that more than one pass uses.

namespace test {

/// Adds the rules of `TestPatterns.cpp`.
void populateWithGenerated(pyxo::RewritePatternSet &patterns);
/// Adds one of them, which makes a "test.op_b" of a "test.op_a".
void addTestNamedPatternRule(pyxo::RewritePatternSet &patterns);

/// Counts an "attr" below 3 up by one.
dosk::LogicalResult incrementIntAttribute(AnyAttrOfOp op, pyxo::PatternRewriter &rewriter);

/// Puts a marked copy before an operation without that mark, which keeps none itself.
dosk::LogicalResult cloneOp(pyxo::Operation *op, pyxo::PatternRewriter &rewriter);
/// Moves an operation out of the one that holds it, which must not be a function.
dosk::LogicalResult moveBeforeParentOp(pyxo::Operation *op, pyxo::PatternRewriter &rewriter);
/// Puts a new "test.new_op" in an operation's place, or a "test.erase_op" where "create_erase_op" asks for
/// it.
dosk::LogicalResult replaceWithNewOp(pyxo::Operation *op, pyxo::PatternRewriter &rewriter);

/// Whether an operation is to be copied, as "test.clone_me" and "test.clone_region_before" are: it is no
/// marked copy, nor does it hold many levels of others. There would be twice as many copies with each level.
bool isToBeCloned(pyxo::Operation *op);
/// Whether an operation is, or may be, the terminator that its block needs: it stays last.
bool endsItsBlock(pyxo::Operation *op);
/// Whether an operation could hold the blocks of a region beside those that it has.
bool canHoldBlocks(pyxo::Operation *holder, pyxo::Region &region);
/// Whether the block of an operation could end before it.
bool canEndBlockBefore(pyxo::Operation *op);
/// Whether the rest of its block could do without an operation.
bool canBeErased(pyxo::Operation *op);
/// Whether an operation, with all that it holds, needs a value that its parent holds beside it.
bool needsValuesOfParent(pyxo::Operation *op);
/// Whether the operations of a block would have the values that they need of their region if order meant
/// something there; `comesBefore` tells whether another block would run first.
bool findsItsValues(pyxo::Block &block, dosk::function_ref<bool(pyxo::Block *)> comesBefore);
/// Whether all names in a region would mean the same if its blocks stood in a region of `holder`.
bool keepsMeaningIn(pyxo::Region &region, pyxo::Operation *holder);
/// Whether an operation can stand behind the one that holds it, which is no function: it needs nothing that
/// is inside, and what inside needs it can wait.
bool canMoveAfterParent(pyxo::Operation *op);

}  // namespace test
