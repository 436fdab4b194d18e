#pragma once

#include "pyxo/rewrite/PatternRewriter.h"
#include "test-dialect/ops/AttributeConstraints.h"

// Patterns that several passes use.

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

/// Whether an operation should be copied. It must not have the attribute "was_cloned", or contain too many
/// levels of operations that are copied too, because each level doubles the number of copies.
bool isToBeCloned(pyxo::Operation *op);

}  // namespace test
