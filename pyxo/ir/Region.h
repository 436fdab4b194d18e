#pragma once

#include "dosk/Function.h"
#include "pyxo/ir/Block.h"
#include "pyxo/ir/IntrusiveList.h"

namespace pyxo {

class IRMapping;
class TypeRange;

/// A list of blocks, possibly empty. It owns them, and belongs to an operation or, while that is still being
/// made, to nobody.
class PYXO_EXPORT Region {
public:
  using iterator = detail::IntrusiveList<Block>::iterator;

  explicit Region(Operation *container = nullptr) : container(container) {}
  Region(const Region &) = delete;
  Region &operator=(const Region &) = delete;
  ~Region();

  Operation *getParentOp() const { return container; }
  Region *getParentRegion() const;
  PYXOContext *getContext() const;
  /// Its position among the regions of its operation.
  unsigned getRegionNumber() const;

  iterator begin() const { return blocks.begin(); }
  iterator end() const { return blocks.end(); }
  bool empty() const { return blocks.empty(); }
  bool hasOneBlock() const { return !empty() && blocks.getFirst() == blocks.getLast(); }
  size_t size() const;
  Block &front() const { return *blocks.getFirst(); }
  Block &back() const { return *blocks.getLast(); }
  /// The entry block, or null.
  Block *getEntryBlock() const { return blocks.getFirst(); }

  /// Appends an empty block.
  Block &emplaceBlock();
  void push_back(Block *block) { insert(nullptr, block); }
  /// Takes ownership of a block; `before` null means the end.
  void insert(Block *before, Block *block);
  /// Unlinks a block, which then belongs to the caller.
  void remove(Block *block);
  /// Moves all blocks of `other` in front of `before`, or to the end.
  void takeBlocks(Region &other, Block *before = nullptr);
  void takeBody(Region &other);
  /// Destroys the blocks, whoever still uses their values.
  void clear();

  /// The arguments of the entry block; none without a block.
  dosk::ArrayRef<BlockArgument> getArguments() const;
  unsigned getNumArguments() const { return static_cast<unsigned>(getArguments().size()); }
  BlockArgument getArgument(unsigned index) const {
    return empty() ? BlockArgument() : front().getArgument(index);
  }
  TypeRange getArgumentTypes() const;

  /// Whether this region is `other` or lies in it, at any depth.
  bool isAncestor(const Region *other) const;
  bool isProperAncestor(const Region *other) const;
  Operation *findAncestorOpInRegion(Operation &op) const;

  /// Appends copies of the blocks to `destination`, before `before` or at the end.
  void cloneInto(Region *destination, Block *before, IRMapping &mapping);

  void walk(dosk::function_ref<void(Operation *)> callback);

private:
  friend class Block;
  friend class Operation;
  detail::IntrusiveList<Block> blocks;
  Operation *container;
};

inline const detail::IntrusiveList<Block> *Block::getList() const {
  return parent ? &parent->blocks : nullptr;
}

namespace detail {

/// Stands for a region that an operation does not have. Putting blocks into it is a fatal error.
PYXO_EXPORT Region &getMissingRegion();

/// As long as it exists, it takes over the blocks of regions that go on this thread without belonging to an
/// operation. Somebody may want them back who had put them there for an operation that then wasn't made.
class PYXO_EXPORT BlockKeeper {
public:
  BlockKeeper();
  ~BlockKeeper();

  Region blocks;

private:
  BlockKeeper *previous;
};

}  // namespace detail

}  // namespace pyxo
