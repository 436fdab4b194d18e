/*
 * Records changes to the IR in order, so that they can be taken back to a given position or made
 * final. What is erased is only detached and stays alive until `commit`, so `undo` can put the
 * same objects back. `undo` goes strictly backwards: an entry describes a place by its neighbours,
 * which are only there again once later changes are undone. Each entry stores the former state
 * that its kind needs, up to a full `SavedOperation`. The queries at the end read the entries from
 * a start position, together with a record per operation that tells whether it is erased.
 */
#include "pyxo/rewrite/ChangeLog.h"

#include <algorithm>

namespace pyxo::detail {

SavedOperation::SavedOperation(Operation *op)
    : op(op),
      attributes(op->getDiscardableAttrDictionary()),
      operands(op->getOperands()),
      successors(op->getSuccessors()),
      resultTypes(op->getResultTypes()) {
  // Only the arguments of the first block of each region are saved. Changes to the arguments of
  // other blocks are not seen by this snapshot.
  for (Region &region : op->getRegions())
    if (!region.empty())
      arguments.push_back(
          {&region.front(), region.getArguments(), dosk::SmallVector<Type, 1>(region.getArgumentTypes())});
  if (!op->getName().hasProperties())
    return;
  // Rounds up to whole words of 8 bytes: 12 bytes need (12 + 7) / 8 = 2 words. The words are raw
  // memory in which `initProperties` builds a copy, so the destructor has to call
  // `deleteProperties` before they are freed. That call asks the operation for its name, so the
  // operation must outlive this object.
  properties = std::make_unique<uint64_t[]>((op->getName().getFacts().propertyBytes + 7) / 8);
  op->getName().getImpl()->initProperties(op->getName(), getProperties(), op->getPropertiesStorage());
}

SavedOperation::~SavedOperation() {
  if (properties)
    op->getName().getImpl()->deleteProperties(getProperties());
}

static bool contains(dosk::ArrayRef<BlockArgument> arguments, BlockArgument argument) {
  return std::find(arguments.begin(), arguments.end(), argument) != arguments.end();
}

// Only a saved argument that is gone counts, not an added one: `restore` can erase arguments and
// reset their types, but can't bring one back.
bool SavedOperation::hasLostArguments() const {
  for (const Arguments &saved : arguments)
    for (size_t i = 0; !saved.areSame() && i < saved.values.size(); ++i)
      if (!contains(saved.block->getArguments(), saved.values[i]))
        return true;
  return false;
}

void SavedOperation::restore() const {
  op->setDiscardableAttrs(attributes);
  if (properties)
    op->copyProperties(getProperties());
  op->setOperands(ValueRange(operands));
  for (unsigned i = 0; i < successors.size(); ++i)
    op->setSuccessor(successors[i], i);
  for (unsigned i = 0; i < resultTypes.size(); ++i)
    op->getResult(i).setType(resultTypes[i]);
  for (const Arguments &saved : arguments) {
    // Goes from back to front, so that erasing doesn't shift the arguments still to be checked. If
    // `x, y` were saved and the block now has `x, n, y`, only index 1 is erased.
    for (unsigned i = saved.areSame() ? 0 : saved.block->getNumArguments(); i-- > 0;)
      if (!contains(saved.values, saved.block->getArgument(i)))
        saved.block->eraseArgument(i);
    // Types may have changed even if the arguments are the same. Matching them by index requires
    // that no saved argument was lost and that their order is unchanged.
    for (unsigned i = 0; i < saved.types.size(); ++i)
      saved.block->getArgument(i).setType(saved.types[i]);
  }
}

bool SavedOperation::isUnchanged() const {
  if (op->getDiscardableAttrDictionary() != attributes || !(op->getOperands() == operands) ||
      !hasSameSuccessors() || !(op->getResultTypes() == resultTypes))
    return false;
  for (const Arguments &saved : arguments)
    if (!saved.areSame() || !(saved.block->getArgumentTypes() == TypeRange(saved.types)))
      return false;
  return !properties ||
         op->getName().getImpl()->compareProperties(getProperties(), op->getPropertiesStorage());
}

// The block itself must have left `region` by now, or it would be recorded as its own neighbour. A
// null `next` means that the place is at the end of the region.
void ChangeLog::rememberPlace(Change &change, Region *region, Block *next) {
  Block *last = region && !region->empty() ? &region->back() : nullptr;
  change.place = std::make_unique<BlockPosition>(BlockPosition{
      region && region->getParentOp() ? region : nullptr, next ? next->getPrevNode() : last, next});
}

void ChangeLog::addInserted(Operation *op, OpBuilder::InsertPoint previous) {
  if (previous.isSet())
    return addMoved(op, previous);
  add(Kind::Made, op);
  addRecord(op);
}

void ChangeLog::addInserted(Block *block, Region *previous, Block *previousNext) {
  Change &change = add(previous ? Kind::MovedBlock : Kind::MadeBlock, nullptr);
  change.block = block;
  if (previous)
    return rememberPlace(change, previous, previousNext);
  // Operations already in the block get records here but no entries. `getNewOrModified` finds them
  // through the block if this flag is false.
  change.wasEmpty = block->empty();
  for (Operation &op : *block)
    addRecord(&op);
}

// Detaches the operation with everything nested in it, and drops its operands and successors so
// that it no longer counts as a user of them. The dropped references go into flat lists in the
// order of the walk.
void ChangeLog::erase(Operation *op) {
  Change &change = add(Kind::Erased, op);
  change.block = op->getBlock();
  change.before = op->getNextNode();
  op->walk([&](Operation *nested) {
    records.insert(nested, {changes.size(), 0}).first->isErased = true;
    // Allocated only when there is something to store. `restoreReferences` reads it only for
    // operands and successors, so it is never null there.
    if (!change.references && (nested->getNumOperands() != 0 || nested->hasSuccessors()))
      change.references = std::make_unique<References>();
    for (OpOperand &operand : nested->getOpOperands()) {
      change.references->operands.push_back(operand.get());
      operand.drop();
    }
    for (BlockOperand &successor : nested->getBlockOperands()) {
      change.references->successors.push_back(successor.get());
      successor.drop();
    }
  });
  if (op->getBlock())
    op->remove();
}

// Must walk in the same order as `erase`, because one running index per list assigns the
// references. The nested operations and their numbers of operands must therefore be as they were
// at the erasure. A reference that was null stays empty.
void ChangeLog::restoreReferences(const Change &change) {
  size_t operands = 0, successors = 0;
  change.op->walk([&](Operation *nested) {
    records.find(nested)->isErased = false;
    for (OpOperand &operand : nested->getOpOperands())
      if (Value value = change.references->operands[operands++])
        operand.set(value);
    for (BlockOperand &successor : nested->getBlockOperands())
      if (Block *block = change.references->successors[successors++])
        successor.set(block);
  });
}

void ChangeLog::erase(Block *block) {
  // Each operation gets its own entry, and is the last in the block when it is erased. For a block
  // with `a, b`, undoing puts back `a` and then `b`, each at the end, which gives the old order.
  while (!block->empty())
    erase(&block->back());
  Change &change = add(Kind::ErasedBlock, nullptr);
  change.block = block;
  Region *region = block->getParent();
  Block *next = block->getNextNode();
  // `next` is read before the removal, and the place is recorded after it, so that the previous
  // neighbour isn't the block itself.
  region->remove(block);
  rememberPlace(change, region, next);
}

void ChangeLog::setOperand(OpOperand &use, Value value) {
  Change &change = add(Kind::Operand, use.getOwner());
  change.index = use.getOperandNumber();
  change.value = use.get();
  use.set(value);
}

void ChangeLog::setSuccessor(BlockOperand &use, Block *block) {
  Change &change = add(Kind::Successor, use.getOwner());
  change.index = use.getOperandNumber();
  change.block = use.get();
  use.set(block);
}

const SavedOperation &ChangeLog::save(Operation *op) {
  Change &change = add(Kind::Saved, op);
  change.saved = std::make_unique<SavedOperation>(op);
  return *change.saved;
}

void ChangeLog::putBack(const Change &change) {
  // `place.region` is null if no operation owned the region, since such a region may have been destroyed.
  // Then the block returns to the region in which its former neighbours are now.
  const BlockPosition &place = *change.place;
  Region *region = place.region;
  // Looks at the neighbours only if the region is unknown. If they have no region either, the
  // block goes to the log's own region for detached blocks.
  for (Block *neighbour : {place.next, place.previous})
    if (!region && neighbour)
      region = neighbour->getParent();
  change.block->moveBefore(region ? region : &detached.blocks, place.next);
}

void ChangeLog::undo(Change &change) {
  Operation *op = change.op;
  switch (change.kind) {
  case Kind::Made:
  // Not destroyed yet, since entries before this one may still refer to the operation.
  case Kind::PendingCast:
    if (op->getBlock())
      op->remove();
    unmadeOperations.push_back(op);
    return;
  case Kind::Moved:
    if (op->getBlock())
      op->remove();
    if (change.block)
      change.block->insert(change.before, op);
    return;
  case Kind::MovedRange:
    // Here `before` is the last operation that was moved, so the range ends just after it. The
    // range returns to the end of its former block.
    change.block->splice(nullptr, *op->getBlock(), op, change.before->getNextNode());
    return;
  case Kind::Erased:
    if (change.block)
      change.block->insert(change.before, op);
    restoreReferences(change);
    return;
  case Kind::MadeBlock:
    if (Region *region = change.block->getParent())
      region->remove(change.block);
    unmadeBlocks.push_back(change.block);
    return;
  case Kind::MovedBlock:
  case Kind::ErasedBlock:
    putBack(change);
    return;
  case Kind::Saved:
    change.saved->restore();
    return;
  case Kind::Operand:
    // If the operand was removed since, the saved state of the operation restores it.
    if (change.index < op->getNumOperands())
      op->setOperand(change.index, change.value);
    return;
  case Kind::Successor:
    op->setSuccessor(change.block, change.index);
    return;
  case Kind::Replacement:
    replacements.erase(change.value.getAsOpaquePointer());
    return;
  // These entries only mark that something happened, and hold no state to put back.
  case Kind::Modified:
  case Kind::Refused:
    return;
  }
}

void ChangeLog::destroy(const std::vector<Operation *> &operations, const std::vector<Block *> &blocks) {
  // Operations may use each other: drop references first.
  for (Operation *op : operations)
    op->dropAllReferences();
  for (Block *block : blocks)
    block->dropAllReferences();
  for (Operation *op : operations)
    op->destroy();
  for (Block *block : blocks)
    block->erase();
}

// With 5 entries and a start of 3, undoes the entries at index 4 and 3. Operations and blocks that
// were made are destroyed only after the loop, because freeing a saved state still needs its
// operation.
void ChangeLog::undo(size_t start) {
  while (changes.size() > start) {
    undo(changes.back());
    changes.pop_back();
  }
  // Records are found by the address of the operation. One that stayed behind could be taken for
  // that of a new operation at the same address, and the walk needs operations that are still
  // alive.
  auto forget = [&](Operation *op) { op->walk([&](Operation *nested) { records.erase(nested); }); };
  for (Operation *op : unmadeOperations)
    forget(op);
  for (Block *block : unmadeBlocks)
    for (Operation &op : *block)
      forget(&op);
  destroy(unmadeOperations, unmadeBlocks);
  unmadeOperations.clear();
  unmadeBlocks.clear();
}

void ChangeLog::commit() {
  std::vector<Operation *> operations;
  std::vector<Block *> blocks;
  for (Change &change : changes) {
    // Saved states need the operation's name: free them before the operations.
    change.saved.reset();
    // A pending cast lasts only until the log is settled: `undo` destroys it as well.
    if (change.kind == Kind::Erased || change.kind == Kind::PendingCast)
      operations.push_back(change.op);
    else if (change.kind == Kind::ErasedBlock)
      blocks.push_back(change.block);
  }
  changes.clear();
  records.clear();
  // Detached blocks may use what is destroyed now: clear them first.
  detached.blocks.clear();
  destroy(operations, blocks);
}

// Whether the operation is in live IR but not in `startOperation`. The climb stops at the start
// operation, which is itself not outside, or at the topmost operation. An operation nested in an
// erased one still has a block, so having a block doesn't show that it is live.
bool ChangeLog::isOutside(Operation *op, const Operation *startOperation) const {
  if (!op->getBlock())
    return false;
  const Operation *outermost = op;
  while (outermost != startOperation && outermost->getParentOp())
    outermost = outermost->getParentOp();
  // `isErased` comes last: it needs a look-up, and most operations are inside the start operation.
  return outermost != startOperation && outermost->getParentRegion() != &detached.blocks && !isErased(op);
}

bool ChangeLog::hasChanges(size_t start) const {
  // Replacements don't count, nor do entries whose operation has no record, nor saved states that
  // still equal their operation.
  return std::ranges::any_of(getChanges(start, changes.size()), [&](const Change &change) {
    return change.kind != Kind::Replacement && (!change.op || records.find(change.op)) &&
           !(change.kind == Kind::Saved && change.saved->isUnchanged());
  });
}

bool ChangeLog::checkSoundness(size_t start) const {
  bool isRefused = false;
  for (const Change &change : getChanges(start, changes.size())) {
    if (change.kind == Kind::Saved && change.saved->hasLostArguments())
      dosk::report_fatal_error("a pattern erased an argument in '" +
                               change.op->getName().getStringRef().str() +
                               "', which only applySignatureConversion can take back");
    // Doesn't return at the first refusal, because the check for lost arguments has to see all
    // entries. An erased block that is still used is also refused, as `commit` would destroy it.
    isRefused |=
        change.kind == Kind::Refused || (change.kind == Kind::ErasedBlock && !change.block->use_empty());
  }
  return !isRefused;
}

dosk::SetVector<Operation *> ChangeLog::getWithNewSuccessors(size_t start, size_t end) const {
  dosk::SetVector<Operation *> redirected;
  for (const Change &change : getChanges(start, end))
    if (change.kind == Kind::Saved && !isErased(change.op) && !change.saved->hasSameSuccessors())
      redirected.insert(change.op);
  return redirected;
}

// Without `startOperation`, collects operations that were made since `start` or marked as
// modified, and aren't erased. With it, collects operations outside it that any entry names, and
// everything nested in the new ones, even if it is older.
dosk::SetVector<Operation *> ChangeLog::getNewOrModified(size_t start, Operation *startOperation) const {
  dosk::SetVector<Operation *> products;
  auto isMeant = [&](Operation *op) {
    return startOperation ? isOutside(op, startOperation) : !isErased(op);
  };
  auto addMade = [&](Operation *op) {
    if (isMeant(op))
      op->walk<WalkOrder::PreOrder>([&](Operation *nested) {
        // A new operation or block may contain older operations that were moved into it. They only count if
        // `startOperation` is given.
        if (startOperation || isMadeSince(nested, start))
          products.insert(nested);
      });
  };
  for (const Change &change : getChanges(start, changes.size())) {
    if (change.kind == Kind::Made)
      addMade(change.op);
    else if (change.kind == Kind::MadeBlock && !change.wasEmpty)
      for (Operation &op : *change.block)
        addMade(&op);
    else if (change.op && (startOperation || change.kind == Kind::Modified) && isMeant(change.op))
      products.insert(change.op);
  }
  return products;
}

}  // namespace pyxo::detail
