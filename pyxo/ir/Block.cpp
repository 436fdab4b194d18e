#include "pyxo/ir/Block.h"

#include <algorithm>
#include <atomic>

#include "pyxo/ir/Operation.h"

namespace pyxo {

Block::~Block() {
  assert(!parent && "a block in a region is erased, not destroyed");
  // Uses and values let go of each other, whichever ends first.
  clear();
  dropAllDefinedValueUses();
  while (firstUse)
    firstUse->drop();
  for (BlockArgument argument : arguments)
    delete static_cast<detail::BlockArgumentImpl *>(argument.getImpl());
}

Operation *Block::getParentOp() const { return parent ? parent->getParentOp() : nullptr; }
bool Block::isEntryBlock() const { return parent && &parent->front() == this; }

unsigned Block::getBlockNumber() const {
  unsigned number = 0;
  for (Block *block = getPrevNode(); block; block = block->getPrevNode())
    ++number;
  return number;
}

void Block::erase() {
  if (parent)
    parent->remove(this);
  delete this;
}

void Block::insertBefore(Block *other) { other->parent->insert(other, this); }
void Block::insertAfter(Block *other) { other->parent->insert(other->getNextNode(), this); }
void Block::moveBefore(Block *other) { moveBefore(other->parent, other); }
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
  BlockArgument argument(new detail::BlockArgumentImpl(type, index, this, location));
  arguments.insert(arguments.begin() + index, argument);
  renumberArgumentsFrom(index + 1);
  return argument;
}

void Block::eraseArgument(unsigned index) {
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

void Block::insert(Operation *before, Operation *op) {
  assert(!op->block && "the operation is in a block already");
  operations.insertBefore(before, op);
  op->block = this;
  if (orderIsValid)
    numberOperation(op);
}

namespace {

/// The distance between neighbours in a freshly numbered block, and the most that an insertion takes of it:
/// room for thousands of operations put in front of the same one before the block must be numbered again.
constexpr int64_t orderDistance = int64_t(1) << 32;
constexpr int64_t insertionDistance = int64_t(1) << 16;

}  // namespace

/// Threads that only look at the block may be here at once. They all write the same numbers.
void Block::renumberOperations() {
  int64_t next = 0;
  for (Operation &op : *this)
    std::atomic_ref(op.order).store(next += orderDistance, std::memory_order_relaxed);
  std::atomic_ref(orderIsValid).store(true, std::memory_order_release);
}

void Block::numberOperation(Operation *op) {
  Operation *previous = op->getPrevNode();
  Operation *next = op->getNextNode();
  if (!next) {
    op->order = previous ? previous->order + orderDistance : 0;
  } else if (!previous) {
    op->order = next->order - orderDistance;
  } else {
    int64_t gap = next->order - previous->order;
    op->order = previous->order + std::min(gap / 2, insertionDistance);
    orderIsValid = gap > 1;
  }
}

void Block::remove(Operation *op) {
  operations.remove(op);
  op->block = nullptr;
}

void Block::splice(Operation *before, Block &source, Operation *from, Operation *to) {
  if (from == to || from == before)
    return;
  for (Operation *op = from; op != to; op = op->getNextNode())
    op->block = this;
  operations.splice(before, source.operations, from, to);
  orderIsValid = false;
}

Block *Block::splitBlock(Operation *before) {
  Block *rest = new Block();
  if (parent)
    rest->insertAfter(this);
  if (before)
    rest->splice(nullptr, *this, before, nullptr);
  return rest;
}

void Block::clear() {
  while (!empty())
    back().erase();
}

bool Block::mightHaveTerminator() const { return !empty() && back().mightBeTerminator(); }

dosk::SmallVector<Block *, 4> Block::getPredecessors() const {
  dosk::SmallVector<Block *, 4> predecessors;
  for (BlockOperand &use : getUses())
    predecessors.push_back(use.getOwner()->getBlock());
  return predecessors;
}

BlockRange Block::getSuccessors() const {
  return empty() ? BlockRange() : BlockRange(back().getSuccessors());
}

void Block::replaceAllUsesWith(Block *other) {
  if (other == this)
    return;
  while (firstUse)
    firstUse->set(other);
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
