/*
 * Manages the list of blocks that a region owns. Blocks enter through `insert` or `takeBlocks`,
 * which both refuse the shared missing region, look for a cycle among the operations around the
 * region, and keep `block->parent` in step with the list that holds the block. Destruction
 * flattens nested regions into the outer one instead of recursing.
 */
#include "pyxo/ir/Region.h"

#include <utility>

#include "dosk/Process.h"
#include "pyxo/ir/Operation.h"
#include "pyxo/ir/RegionCloner.h"

namespace pyxo {

// The newest listener of this thread. Each listener keeps the one it replaced, so they form a
// stack and must be destroyed in reverse order, on the thread that created them.
static thread_local detail::DroppedRegionListener *listener = nullptr;

detail::DroppedRegionListener::DroppedRegionListener() : previous(std::exchange(listener, this)) {}
detail::DroppedRegionListener::~DroppedRegionListener() { listener = previous; }

Region::~Region() {
  // The listener may move the blocks away; `clear` then finds nothing to destroy.
  if (!parent && !empty() && listener)
    listener->notifyRegionDropped(*this);
  clear();
}

// Works from the back. If the last operation of block B holds blocks X and Y, the list becomes X,
// Y, B; the operation is erased with empty regions, and once B is gone the loop goes on with Y.
void Region::clear() {
  while (!empty()) {
    Block &block = back();
    while (!block.empty()) {
      Operation &op = block.back();
      // Moves the nested blocks to this region, because destroying them recursively could exhaust the stack.
      for (Region &nested : op.getRegions())
        takeBlocks(nested, &block);
      op.erase();
    }
    block.erase();
  }
}

Region *Region::getParentRegion() const { return parent ? parent->getParentRegion() : nullptr; }

PYXOContext *Region::getContext() const {
  assert(parent && "a region of no operation has no context");
  return parent->getContext();
}

unsigned Region::getRegionNumber() const {
  auto regions = parent ? parent->getRegions() : dosk::MutableArrayRef<Region>();
  // Without a parent the range is empty, so the result is 0, the same as for a first region.
  bool isContained = this >= regions.begin() && this < regions.end();
  return isContained ? static_cast<unsigned>(this - regions.begin()) : 0;
}

size_t Region::size() const {
  size_t count = 0;
  for ([[maybe_unused]] Block &block : *this)
    ++count;
  return count;
}

Block &Region::emplaceBlock() {
  push_back(new Block());
  return back();
}

Region &detail::getMissingRegion() {
  static Region missing;
  return missing;
}

/// Ends in a fatal error if the region is the one that `getMissingRegion` returns. Blocks in it would be
/// lost, or would exist longer than their context.
static void checkExists(const Region *region) {
  if (region == &detail::getMissingRegion())
    dosk::report_fatal_error("the operation has no such region to put blocks into");
}

void Region::insert(Block *before, Block *block) {
  checkExists(this);
  if (block->parent)
    dosk::report_fatal_error("putting a block into a region that is in a region already");
  // Linking a block that holds an ancestor of this region would make the block contain itself. An
  // empty block holds no operation, so it needs no check.
  if (!block->empty())
    detail::checkParents(parent, [block](const Operation &ancestor) { return ancestor.getBlock() == block; });
  blocks.insertBefore(before, block);
  block->parent = this;
}

// The block must be in this region. Without the reset of `parent`, `insert` would refuse the block
// later.
void Region::remove(Block *block) {
  blocks.remove(block);
  block->parent = nullptr;
}

void Region::takeBlocks(Region &other, Block *before) {
  if (other.empty() || &other == this)
    return;
  checkExists(this);
  detail::checkParents(parent,
                       [&](const Operation &ancestor) { return ancestor.getParentRegion() == &other; });
  // Must be read before the list of `other` is emptied. The moved blocks are then those from
  // `first` up to `before`, or up to the end of the list if `before` is null.
  Block *first = other.getEntryBlock();
  blocks.takeAll(before, other.blocks);
  for (Block *block = first; block != before; block = block->getNextNode())
    block->parent = this;
}

void Region::takeBody(Region &other) {
  // `other` may be inside this region, which `clear` destroys.
  Region taken;
  taken.takeBlocks(other);
  clear();
  takeBlocks(taken);
}

dosk::ArrayRef<BlockArgument> Region::getArguments() const {
  return empty() ? dosk::ArrayRef<BlockArgument>() : front().getArguments();
}

TypeRange Region::getArgumentTypes() const { return ValueRange(getArguments()).getTypes(); }

bool Region::isProperAncestor(const Region *other) const {
  while (other && (other = other->getParentRegion()))
    if (other == this)
      return true;
  return false;
}

bool Region::isAncestor(const Region *other) const { return this == other || isProperAncestor(other); }

Operation *Region::findAncestorOpInRegion(Operation &op) const {
  Operation *current = &op;
  // Returns `op` itself if it is directly in this region, and null if the climb ends without
  // meeting the region.
  while (current && current->getParentRegion() != this)
    current = current->getParentOp();
  return current;
}

void Region::cloneInto(Region *destination, Block *before, IRMapping &mapping) {
  detail::RegionCloner cloner(mapping);
  cloner.cloneBlocks(*this, *destination, before);
  cloner.connect();
}

void Region::walk(dosk::function_ref<void(Operation *)> callback) {
  for (auto block = begin(); block != end();) {
    // Both iterators step on before the callback runs, so the loop no longer needs the operation
    // that it hands out.
    Block &current = *block++;
    for (auto op = current.begin(); op != current.end();) {
      Operation &nested = *op++;
      nested.walk([&](Operation *found) { callback(found); });
    }
  }
}

}  // namespace pyxo
