/*
 * Carries out the changes to the IR and reports them to the listener. Insertions and moves are
 * reported to any listener after the change, the other notifications only to a
 * `RewriterBase::Listener`. Erasing follows a fixed order: insertion points leave, the listener is
 * told while the operation or block is still intact, references are dropped, remaining uses get
 * placeholders, and then the memory goes. Replacing and inlining redirect the uses first and end
 * in these erasing functions.
 */
#include "pyxo/rewrite/PatternRewriter.h"

#include "pyxo/ir/IRMapping.h"

namespace pyxo {

using dosk::function_ref;

void RewriterBase::leaveOperation(Operation *op) {
  // An insertion point is affected if it is directly in front of `op` or at any depth inside its
  // regions. It moves to the operation behind `op`, or to the end of the block if `op` is the last
  // one.
  moveInsertionPoints(
      [&](Block *block, Operation *next) {
        Operation *parent = block && op->getNumRegions() != 0 ? block->getParentOp() : nullptr;
        return next == op || (parent && op->isAncestor(parent));
      },
      InsertPoint(op->getBlock(), op->getNextNode()));
}

Value RewriterBase::makePlaceholder(Value value, Operation *before) {
  OperationState state(value.getLoc(), OperationName("builtin.unrealized_conversion_cast", getContext()));
  state.types.push_back(value.getType());
  Operation *placeholder = Operation::create(state);
  before->getBlock()->insert(before, placeholder);
  return placeholder->getResult(0);
}

void RewriterBase::replaceRemainingUses(Value value) {
  // No single position is certain to dominate all uses, so each use gets its own placeholder.
  while (!value.use_empty()) {
    // Takes the first use each time, because both branches remove it from the list. A user outside
    // any block has no place for a placeholder, so its operand becomes null.
    OpOperand &use = *value.getUses().begin();
    if (use.getOwner()->getBlock())
      use.set(makePlaceholder(value, use.getOwner()));
    else
      use.drop();
  }
}

void RewriterBase::replaceRemainingUses(Operation *op) {
  op->walk([&](Operation *nested) {
    for (OpResult result : nested->getResults())
      replaceRemainingUses(result);
    for (Region &region : nested->getRegions())
      for (Block &block : region)
        for (BlockArgument argument : block.getArguments())
          replaceRemainingUses(argument);
  });
}

// Replacing and erasing.

void RewriterBase::replaceOp(Operation *op, ValueRange values) {
  replaceAllOpUsesWith(op, values);
  eraseOp(op);
}

void RewriterBase::replaceOp(Operation *op, Operation *replacement) {
  if (Listener *rewriteListener = getRewriteListener())
    rewriteListener->notifyOperationReplaced(op, replacement);
  // Doesn't call `replaceAllOpUsesWith`, which would notify the listener of the replacement a
  // second time.
  replaceAllUsesWith(ValueRange(op->getResults()), replacement->getResults());
  eraseOp(op);
}

void RewriterBase::eraseOp(Operation *op) {
  leaveOperation(op);
  if (Listener *rewriteListener = getRewriteListener())
    rewriteListener->notifyOperationErased(op);
  // Drops the references first, so that only uses from outside need a placeholder.
  op->dropAllReferences();
  // If the last operation of a block is erased, the previous one may become the terminator. So the
  // placeholders are inserted in front of the previous one.
  Operation *place = op->getBlock() && !op->getNextNode() && op->getPrevNode() ? op->getPrevNode() : op;
  // One placeholder serves all uses of a result. In a block with a, b and `op`, it goes between a
  // and b; if c follows `op`, it goes between b and c.
  if (op->getBlock())
    for (OpResult result : op->getResults())
      if (!result.use_empty())
        result.replaceAllUsesWith(makePlaceholder(result, place));
  // Values nested in `op` may still have users outside it, which would otherwise refer to erased
  // values.
  if (op->getNumRegions() != 0)
    replaceRemainingUses(op);
  op->erase();
}

void RewriterBase::leaveBlock(Block *block) {
  // Unlike in `leaveOperation`, no neighbor remains to insert at, so the affected insertion points
  // become unset.
  moveInsertionPoints(
      [&](Block *current, Operation *) {
        // A block that was merged into another one is already empty, so no insertion point is nested in it.
        Operation *parent = current && !block->empty() ? current->getParentOp() : nullptr;
        return current == block || (parent && block->findAncestorOpInBlock(*parent));
      },
      InsertPoint());
  if (Listener *rewriteListener = getRewriteListener())
    rewriteListener->notifyBlockErased(block);
}

void RewriterBase::eraseBlock(Block *block) {
  // A branch from inside the block back to it doesn't count, because it is erased together with
  // the block.
  for (BlockOperand &use : block->getUses())
    if (!block->findAncestorOpInBlock(*use.getOwner()))
      return;
  leaveBlock(block);

  // Removes the uses that the block's own operations make, so the loops below only meet users
  // outside the block.
  block->dropAllReferences();
  for (BlockArgument argument : block->getArguments())
    replaceRemainingUses(argument);
  for (Operation &op : *block)
    replaceRemainingUses(&op);
  block->erase();
}

// Changes in place.

void RewriterBase::finalizeOpModification(Operation *op) {
  if (Listener *rewriteListener = getRewriteListener())
    rewriteListener->notifyOperationModified(op);
}

void RewriterBase::replaceAllUsesWith(Value from, Value to) {
  if (from != to)
    replaceUsesWithIf(from, to, [](OpOperand &) { return true; });
}

void RewriterBase::replaceAllUsesWith(ValueRange from, ValueRange to) {
  // Copies the values, because `to` may refer to operands that change below.
  dosk::SmallVector<Value, 4> replacements(to.begin(), to.end());
  // Results without a value, or with a null one, keep their uses. For example, with three results
  // and the values {a, null}, only the uses of result 0 change. In `replaceOp`, the other two then
  // get placeholders from `eraseOp`.
  for (size_t i = 0; i < std::min(from.size(), replacements.size()); ++i)
    if (replacements[i])
      replaceAllUsesWith(from[i], replacements[i]);
}

void RewriterBase::replaceAllOpUsesWith(Operation *op, ValueRange values) {
  if (Listener *rewriteListener = getRewriteListener())
    rewriteListener->notifyOperationReplaced(op, values);
  replaceAllUsesWith(ValueRange(op->getResults()), values);
}

void RewriterBase::replaceUsesWithIf(Value from, Value to, function_ref<bool(OpOperand &)> shouldReplace,
                                     bool *allReplaced) {
  bool all = true;
  // Works use by use, so an operation that uses `from` twice is reported as modified twice. If
  // there are no uses, `allReplaced` is set to true.
  for (OpOperand &use : from.getUses()) {
    if (shouldReplace(use))
      modifyOpInPlace(use.getOwner(), [&] { use.set(to); });
    else
      all = false;
  }
  if (allReplaced)
    *allReplaced = all;
}

// Moving.

void RewriterBase::moveOpBefore(Operation *op, Block *block, Operation *before) {
  // The second check also covers a null `before`: an operation that is already the last of the
  // block has no next node. Nothing is reported if nothing moves.
  if (op == before || (op->getBlock() == block && op->getNextNode() == before))
    return;
  // Must be read before the move, which changes both the block and the next node.
  InsertPoint previous(op->getBlock(), op->getNextNode());
  op->moveBefore(block, before);
  if (listener)
    listener->notifyOperationInserted(op, previous);
}

void RewriterBase::moveOpBefore(Operation *op, Operation *other) {
  if (other->getBlock())
    moveOpBefore(op, other->getBlock(), other);
}

void RewriterBase::moveOpAfter(Operation *op, Operation *other) {
  // If `op` is already directly behind `other`, passes the operation behind `op`, so that
  // `moveOpBefore` finds it in place and does nothing.
  if (other->getBlock())
    moveOpBefore(op, other->getBlock(),
                 other->getNextNode() == op ? op->getNextNode() : other->getNextNode());
}

void RewriterBase::moveBlockBefore(Block *block, Region *region, Block *before) {
  Region *previous = block->getParent();
  Block *previousNext = block->getNextNode();
  if (block == before || (previous == region && previousNext == before))
    return;
  block->moveBefore(region, before);
  if (listener)
    listener->notifyBlockInserted(block, previous, previousNext);
}

void RewriterBase::moveRestBefore(Operation *first, Block *block, Operation *before) {
  if (!first)
    return;
  Block *previous = first->getBlock();
  // Must be read before the splice, because afterwards `previous` no longer ends with this
  // operation. The listener gets one notification for the whole range from `first` to `last`.
  Operation *last = &previous->back();
  block->splice(before, *previous, first, nullptr);
  if (listener)
    listener->notifyOperationsMoved(first, last, previous);
}

Block *RewriterBase::splitBlock(Block *block, Operation *before) {
  Block *rest = new Block();
  block->getParent()->insert(block->getNextNode(), rest);
  // The null position tells that the block is new and not moved. It is still empty at this point.
  // If `before` is null, it stays empty; otherwise the old block loses its last operation, usually
  // the terminator, to it.
  if (listener)
    listener->notifyBlockInserted(rest, nullptr, nullptr);
  moveRestBefore(before, rest, nullptr);
  return rest;
}

void RewriterBase::inlineBlockBefore(Block *source, Block *destination, Operation *before,
                                     ValueRange values) {
  for (unsigned i = 0; i < std::min<size_t>(source->getNumArguments(), values.size()); ++i)
    replaceAllUsesWith(source->getArgument(i), values[i]);
  if (!source->empty())
    moveRestBefore(&source->front(), destination, before);
  // Must come before `eraseBlock`, which does nothing while an operation outside the block has it
  // as a successor.
  while (!source->use_empty()) {
    BlockOperand &use = *source->getUses().begin();
    modifyOpInPlace(use.getOwner(), [&] { use.set(destination); });
  }
  // Insertion points in `source` go behind the moved operations. Without this, `leaveBlock` would
  // unset them.
  moveInsertionPoints([&](Block *block, Operation *) { return block == source; },
                      InsertPoint(destination, before));
  eraseBlock(source);
}

void RewriterBase::inlineRegionBefore(Region &region, Region &parent, Block *before) {
  // Each block goes directly in front of `before`, which keeps the order: A and B in front of X
  // give A, X and then A, B, X. Within one region, the loop would never empty it.
  while (&region != &parent && !region.empty())
    moveBlockBefore(&region.front(), &parent, before);
}

// Match failures.

dosk::LogicalResult RewriterBase::reportMatchFailure(Location location,
                                                     function_ref<void(Diagnostic &)> reason) {
  // Without such a listener, `reason` isn't called, so no message is built.
  if (Listener *rewriteListener = getRewriteListener())
    rewriteListener->notifyMatchFailure(location, reason);
  return dosk::failure();
}

}  // namespace pyxo
