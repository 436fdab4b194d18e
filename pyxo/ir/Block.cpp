#include "pyxo/ir/Block.h"

#include <algorithm>

#include "dosk/Process.h"
#include "pyxo/ir/Operation.h"

namespace pyxo {

Block *const Block::none = nullptr;

Block::~Block() {
  assert(!parent && "a block in a region must be erased, not destroyed");
  // Removes all uses of the block and its arguments first, since the users may live longer than the block.
  clear();
  dropAllDefinedValueUses();
  while (firstUse)
    firstUse->drop();
  for (BlockArgument argument : arguments)
    delete static_cast<detail::BlockArgumentImpl *>(argument.getImpl());
  if (sharedBlock != &self)
    delete sharedBlock;
}

Operation *Block::getParentOp() const { return parent ? parent->getParentOp() : nullptr; }
bool Block::isEntryBlock() const { return parent && &parent->front() == this; }

void Block::erase() {
  if (parent)
    parent->remove(this);
  delete this;
}

void Block::moveBefore(Region *region, Block *before) {
  if (before == this)
    return;
  if (parent)
    parent->remove(this);
  region->insert(before, this);
}

TypeRange Block::getArgumentTypes() const { return ValueRange(getArguments()).getTypes(); }

BlockArgument Block::addArgument(Type type, Location location) {
  return insertArgument(getNumArguments(), type, location);
}

BlockArgument Block::insertArgument(unsigned index, Type type, Location location) {
  if (index > arguments.size())
    dosk::report_fatal_error("putting an argument behind the end of a block's arguments");
  BlockArgument argument(new detail::BlockArgumentImpl(type, index, this, location));
  arguments.insert(arguments.begin() + index, argument);
  renumberArgumentsFrom(index + 1);
  return argument;
}

void Block::eraseArgument(unsigned index) {
  if (index >= arguments.size())
    dosk::report_fatal_error("erasing an argument that the block doesn't have");
  BlockArgument argument = arguments[index];
  while (!argument.use_empty())
    argument.getUses().begin()->drop();
  delete static_cast<detail::BlockArgumentImpl *>(argument.getImpl());
  arguments.erase(arguments.begin() + index);
  renumberArgumentsFrom(index);
}

void Block::renumberArgumentsFrom(unsigned index) {
  for (; index < arguments.size(); ++index)
    static_cast<detail::BlockArgumentImpl *>(arguments[index].getImpl())->index = index;
}

size_t Block::size() const {
  size_t count = 0;
  for ([[maybe_unused]] Operation &op : *this)
    ++count;
  return count;
}

static bool holdsBlocks(const Operation *op) {
  dosk::MutableArrayRef<Region> regions = op->getRegions();
  return std::any_of(regions.begin(), regions.end(), [](const Region &region) { return !region.empty(); });
}

void Block::insert(Operation *before, Operation *op) {
  if (op->getBlock()) [[unlikely]]
    dosk::report_fatal_error("putting an operation into a block that is in a block already");
  // An operation can't be inserted into its own regions. A builder tries this if its insertion point is in a
  // region of `op`.
  if (holdsBlocks(op))
    detail::checkParents(getParentOp(), [op](const Operation &parent) { return &parent == op; });
  link(before, op);
}

void Block::link(Operation *before, Operation *op) {
  operations.insertBefore(before, op);
  op->sharedBlock = sharedBlock;
  numberOperation(op);
}

void Block::remove(Operation *op) {
  operations.remove(op);
  op->sharedBlock = &none;
}

// The order numbers of operations.

namespace {

/// The distance between the order numbers of neighbours if operations are added at the ends of a block. There
/// is room for billions of operations in each direction.
constexpr uint64_t orderDistance = uint64_t(1) << 32;
/// The maximum distance between the order numbers of an inserted operation and the one before it. Small
/// compared to `orderDistance`, so that thousands of operations can be inserted before the same operation
/// without new numbers for others. The benchmark "blocks/insert before the last" shows the effect.
constexpr uint64_t insertionDistance = uint64_t(1) << 16;

}  // namespace

void Block::numberOperation(Operation *op) {
  Operation *previous = op->getPrevNode(), *next = op->getNextNode();
  uint64_t low = previous ? previous->order : 0, high = next ? next->order : UINT64_MAX;
  if (!next && !previous)
    op->order = UINT64_MAX / 2;
  else if (high - low < 2)
    spreadNumbers(op);
  else if (!next)
    op->order = low + std::min((high - low) / 2, orderDistance);
  else if (!previous)
    op->order = high - std::min((high - low) / 2, orderDistance);
  else
    op->order = low + std::min((high - low) / 2, insertionDistance);
}

/// Makes room for the number of a new operation. Looks for the smallest range of numbers around the operation
/// that is empty enough, and distributes the operations in this range evenly. A larger range must be emptier,
/// so that it takes longer to fill up again. On average, the number of steps for an insertion then grows only
/// with the logarithm of the block's size.
void Block::spreadNumbers(Operation *op) {
  uint64_t center = op->getPrevNode() ? op->getPrevNode()->order : 0;
  Operation *first = op, *last = op;
  uint64_t count = 1;
  for (unsigned bits = 4;; ++bits) {
    uint64_t size = bits < 64 ? uint64_t(1) << bits : 0;
    uint64_t low = center & -size, high = low + (size - 1);
    for (Operation *next; (next = first->getPrevNode()) && next->order >= low; first = next)
      ++count;
    for (Operation *next; (next = last->getNextNode()) && next->order <= high; last = next)
      ++count;
    if (count >= uint64_t(1) << bits * 5 / 8)
      continue;
    uint64_t distance = (high - low) / count;
    uint64_t number = low + distance / 2;
    for (Operation *numbered = first;; numbered = numbered->getNextNode(), number += distance) {
      numbered->order = number;
      if (numbered == last)
        return;
    }
  }
}

// Moving many operations.

void Block::moveOneByOne(Operation *before, Block *source, Operation *from, Operation *to) {
  while (from != to) {
    Operation *next = from->getNextNode();
    if (source)
      source->operations.remove(from);
    link(before, from);
    from = next;
  }
}

bool Block::movesMost(const Block &source, Operation *from, Operation *to) const {
  // Visits the moving operations and the others at the same pace: first the others in `source`, then those in
  // this block. So the time only depends on the smaller group.
  unsigned surplus = 0;
  bool isInThisBlock = false;
  Operation *other = &source.front();
  for (Operation *op = from; op != to; op = op->getNextNode()) {
    if (other == from)
      other = to;
    if (!other && !isInThisBlock) {
      isInThisBlock = true;
      other = operations.getFirst();
    }
    if (other)
      other = other->getNextNode();
    else if (++surplus == 16)
      return true;
  }
  return false;
}

void Block::splice(Operation *before, Block &source, Operation *from, Operation *to) {
  operations.check(before);
  source.operations.check(from);
  source.operations.check(to);
  auto isMoving = [&](const Operation &op) {
    return op.getBlock() == &source && !op.isBeforeInBlock(from) && (!to || op.isBeforeInBlock(to));
  };
  if (from == to || (&source == this && before == to) || (before && isMoving(*before)))
    return;
  detail::checkParents(getParentOp(), isMoving);
  if (&source == this || !movesMost(source, from, to))
    return moveOneByOne(before, &source, from, to);

  // Most operations of `source` move. So it is less work to take over its whole list, and then to move back
  // the operations that should stay there. The benchmark "blocks/split near the start" shows the effect.
  if (source.sharedBlock == &source.self) {
    source.sharedBlock = new Block *;
    for (Operation &op : source)
      op.sharedBlock = source.sharedBlock;
  }
  Operation *own = operations.getFirst();
  operations = std::exchange(source.operations, {});
  // The blocks also exchange their pointers, except that each keeps its own `self`.
  Block **pointerForSource = sharedBlock == &self ? &source.self : sharedBlock;
  sharedBlock = std::exchange(source.sharedBlock, pointerForSource);
  *sharedBlock = this;
  *source.sharedBlock = &source;

  source.moveOneByOne(nullptr, this, operations.getFirst(), from);
  source.moveOneByOne(nullptr, this, to, nullptr);
  moveOneByOne(from, nullptr, own, before);
  moveOneByOne(nullptr, nullptr, before, nullptr);
}

void Block::clear() {
  while (!empty())
    back().erase();
}

bool Block::mightHaveTerminator() const { return !empty() && back().mightBeTerminator(); }

BlockRange Block::getSuccessors() const {
  return empty() ? BlockRange() : BlockRange(back().getSuccessors());
}

Operation *Block::findAncestorOpInBlock(Operation &op) const {
  Operation *current = &op;
  while (current && current->getBlock() != this)
    current = current->getParentOp();
  return current;
}

void Block::dropAllReferences() {
  for (Operation &op : *this)
    op.dropAllReferences();
}

void Block::dropAllDefinedValueUses() {
  for (BlockArgument argument : arguments)
    while (!argument.use_empty())
      argument.getUses().begin()->drop();
  for (Operation &op : *this)
    op.dropAllUses();
}

}  // namespace pyxo
