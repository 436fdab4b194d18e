#pragma once

#include "pyxo/rewrite/PatternRewriter.h"
#include "test-dialect/ops/AttributeConstraints.h"

// Patterns that several passes use, and conditions for changes that must keep the IR valid.

namespace test {

/// Adds the rules in `TestPatterns.cpp`.
void populateWithGenerated(pyxo::RewritePatternSet &patterns);
/// Adds only the rule that replaces "test.op_a" by "test.op_b".
void addTestNamedPatternRule(pyxo::RewritePatternSet &patterns);

/// Increments the attribute "attr" if it is below 3.
dosk::LogicalResult incrementIntAttribute(AnyAttrOfOp op, pyxo::PatternRewriter &rewriter);

/// Inserts a copy before an operation. The copy is marked, so that it isn't copied again.
dosk::LogicalResult cloneOp(pyxo::Operation *op, pyxo::PatternRewriter &rewriter);
/// Moves an operation in front of its parent, unless the parent is a function.
dosk::LogicalResult moveBeforeParentOp(pyxo::Operation *op, pyxo::PatternRewriter &rewriter);
/// Replaces an operation by a new "test.new_op", or by a "test.erase_op" if it has the attribute
/// "create_erase_op".
dosk::LogicalResult replaceWithNewOp(pyxo::Operation *op, pyxo::PatternRewriter &rewriter);

/// Whether an operation should be copied. It must not be a copy, or contain too many levels of operations
/// that are copied too, because each level doubles the number of copies.
bool isToBeCloned(pyxo::Operation *op);
/// Whether an operation is, or may be, the terminator of its block.
bool endsItsBlock(pyxo::Operation *op);
/// Whether the blocks of `region` can be moved into a region of `parent`.
bool canHoldBlocks(pyxo::Operation *parent, pyxo::Region &region);
/// Whether the block would be valid if it ended before `op`.
bool canEndBlockBefore(pyxo::Operation *op);
/// Whether the block would be valid without `op`.
bool canBeErased(pyxo::Operation *op);
/// Whether an operation, or one nested in it, uses a value that is defined inside its parent.
bool needsValuesOfParent(pyxo::Operation *op);
/// Whether all values that a block uses from its own region would be defined before their use. `comesBefore`
/// says whether another block would run before this one.
bool findsItsValues(pyxo::Block &block, dosk::function_ref<bool(pyxo::Block *)> comesBefore);
/// Whether all symbol references in a region would keep their meaning inside `parent`.
bool keepsMeaningIn(pyxo::Region &region, pyxo::Operation *parent);
/// Whether an operation can be moved behind its parent. This is never possible if the parent is a function.
bool canMoveAfterParent(pyxo::Operation *op);

}  // namespace test
