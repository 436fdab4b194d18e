#pragma once

#include "dosk/Function.h"
#include "pyxo/ir/Block.h"
#include "pyxo/ir/IntrusiveList.h"

namespace pyxo {

class IRMapping;
class TypeRange;

/// A list of blocks, which the region owns. It may be empty. The region belongs to an operation, or to none
/// while the operation is still being created.
class PYXO_EXPORT Region {
public:
  using iterator = detail::IntrusiveList<Block>::iterator;

  explicit Region(Operation *parent = nullptr) : parent(parent) {}
  Region(const Region &) = delete;
  Region &operator=(const Region &) = delete;
  ~Region();

  Operation *getParentOp() const { return parent; }
  Region *getParentRegion() const;
  PYXOContext *getContext() const;
  /// The index of the region in its parent operation. 0 if the region has no parent, or isn't in the parent's
  /// list of regions: the inliner uses such a region for the copy of a function's body.
  unsigned getRegionNumber() const;

  iterator begin() const { return blocks.begin(); }
  iterator end() const { return blocks.end(); }
  bool empty() const { return blocks.empty(); }
  bool hasOneBlock() const { return !empty() && blocks.getFirst() == blocks.getLast(); }
  size_t size() const;
  Block &front() const { return *blocks.getFirst(); }
  Block &back() const { return *blocks.getLast(); }
  /// The entry block. Null if the region has no blocks.
  Block *getEntryBlock() const { return blocks.getFirst(); }

  /// Adds an empty block at the end.
  Block &emplaceBlock();
  void push_back(Block *block) { insert(nullptr, block); }
  /// Inserts a block before `before`, or at the end if that is null. The region then owns the block.
  void insert(Block *before, Block *block);
  /// Unlinks a block. The caller then owns the block.
  void remove(Block *block);
  /// Moves all blocks of `other` before `before`, or to the end if that is null.
  void takeBlocks(Region &other, Block *before = nullptr);
  /// Replaces all blocks by those of `other`.
  void takeBody(Region &other);
  /// Destroys the blocks, even if their values still have uses.
  void clear();

  /// The arguments of the entry block. Empty if there is no block.
  dosk::ArrayRef<BlockArgument> getArguments() const;
  unsigned getNumArguments() const { return static_cast<unsigned>(getArguments().size()); }
  BlockArgument getArgument(unsigned index) const {
    return empty() ? BlockArgument() : front().getArgument(index);
  }
  TypeRange getArgumentTypes() const;

  /// Whether `other` is this region or is inside it, at any depth.
  bool isAncestor(const Region *other) const;
  bool isProperAncestor(const Region *other) const;
  Operation *findAncestorOpInRegion(Operation &op) const;

  /// Inserts copies of the blocks into `destination`, before `before` or at the end.
  void cloneInto(Region *destination, Block *before, IRMapping &mapping);

  void walk(dosk::function_ref<void(Operation *)> callback);

private:
  friend class Block;
  friend class Operation;
  detail::IntrusiveList<Block> blocks;
  Operation *parent;
};

inline const detail::IntrusiveList<Block> *Block::getList() const {
  return parent ? &parent->blocks : nullptr;
}

namespace detail {

/// Used in place of a region that an operation doesn't have. Inserting blocks into it is a fatal error.
PYXO_EXPORT Region &getMissingRegion();

/// The newest listener of a thread is notified of regions that are destroyed without belonging to an
/// operation. A rewrite drops a region if it moves blocks into a new one, but then doesn't create the
/// operation.
class PYXO_EXPORT DroppedRegionListener {
public:
  DroppedRegionListener();
  virtual ~DroppedRegionListener();
  /// Called before the blocks are destroyed. May move them to another region.
  virtual void notifyRegionDropped(Region &region) = 0;

private:
  DroppedRegionListener *previous;
};

}  // namespace detail

}  // namespace pyxo
