#pragma once

#include <vector>

#include "dosk/ArrayRef.h"
#include "pyxo/ir/IntrusiveList.h"
#include "pyxo/ir/OperationArena.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

class BlockRange;
class TypeRange;

/// A use of a block as a successor.
class PYXO_EXPORT BlockOperand : public detail::Use<BlockOperand> {
public:
  BlockOperand(Operation *owner, Block *block) : owner(owner) { insert(block); }

  /// The operation that uses it.
  Operation *getOwner() const { return owner; }
  Block *get() const { return block; }
  void set(Block *newBlock) {
    unlink();
    insert(newBlock);
  }
  void drop() { set(nullptr); }
  /// Which successor of its operation it is.
  unsigned getOperandNumber() const;

private:
  void insert(Block *newBlock);

  Operation *owner;
  Block *block = nullptr;
};

/// A list of operations with arguments. It owns both.
class PYXO_EXPORT Block : public detail::ListNode<Block>, public AmongOperations {
public:
  using iterator = detail::IntrusiveList<Operation>::iterator;

  /// Written out, since `new Block()` would clear all of a defaulted one first.
  Block() {}
  Block(const Block &) = delete;
  Block &operator=(const Block &) = delete;
  ~Block();

  /// The region it is in, or null.
  Region *getParent() const { return parent; }
  /// The operation that holds its region, or null.
  Operation *getParentOp() const;
  bool isEntryBlock() const;
  /// Unlinks and destroys it with everything in it.
  void erase();
  void insertAfter(Block *other);
  void moveBefore(Region *region, Block *before);

  dosk::ArrayRef<BlockArgument> getArguments() const { return arguments; }
  /// Null when there are fewer.
  BlockArgument getArgument(unsigned index) const {
    return index < arguments.size() ? arguments[index] : BlockArgument();
  }
  unsigned getNumArguments() const { return static_cast<unsigned>(arguments.size()); }
  bool args_empty() const { return arguments.empty(); }
  TypeRange getArgumentTypes() const;
  BlockArgument addArgument(Type type, Location location);
  BlockArgument insertArgument(unsigned index, Type type, Location location);
  void eraseArgument(unsigned index);

  iterator begin() const { return operations.begin(); }
  iterator end() const { return operations.end(); }
  bool empty() const { return operations.empty(); }
  Operation &front() const { return *operations.getFirst(); }
  Operation &back() const { return *operations.getLast(); }
  size_t size() const;
  void push_back(Operation *op) { insert(nullptr, op); }
  /// Takes ownership of an operation; `before` null means the end.
  void insert(Operation *before, Operation *op);
  /// Unlinks an operation, which then belongs to the caller.
  void remove(Operation *op);
  /// Moves the operations from `from` up to, not including, `to` (null: to the end) out of `source`. Takes
  /// time with the number of those that move or, in two blocks, of those that don't, whichever is smaller.
  void splice(Operation *before, Block &source, Operation *from, Operation *to);
  /// The operations from `before` on move to a new block right after this one.
  Block *splitBlock(Operation *before);
  void clear();

  /// The last operation, whatever it is; null for a block without operations.
  Operation *getTerminator() const { return operations.getLast(); }
  bool mightHaveTerminator() const;

  detail::UseRange<BlockOperand> getUses() const { return detail::UseRange<BlockOperand>(firstUse); }
  bool use_empty() const { return firstUse == nullptr; }
  BlockRange getSuccessors() const;
  void replaceAllUsesWith(Block *other);

  /// The operation in this block that is `op` or holds it, or null.
  Operation *findAncestorOpInBlock(Operation &op) const;
  void dropAllReferences();
  void dropAllDefinedValueUses();

  void print(dosk::raw_ostream &stream);
  void dump();

private:
  friend class BlockOperand;
  friend class detail::IntrusiveList<Block>;
  friend class Operation;
  friend class Region;

  /// The list of blocks that it is in, or null.
  const detail::IntrusiveList<Block> *getList() const;
  void renumberArgumentsFrom(unsigned index);
  void link(Operation *before, Operation *op);
  /// Moves operations one by one out of another block, or out of a chain that is in none (`source` is null).
  void take(Operation *before, Block *source, Operation *from, Operation *to);
  bool isMost(const Block &source, Operation *from, Operation *to) const;
  /// Gives a newly linked operation a number between its neighbours'.
  void numberOperation(Operation *op);
  void spreadNumbers(Operation *op);

  Region *parent = nullptr;
  BlockOperand *firstUse = nullptr;
  detail::IntrusiveList<Operation> operations;
  std::vector<BlockArgument> arguments;
  /// The operations know the block by the place where its address stands: here, or once they have gone over
  /// to another block as a whole, in memory that went with them.
  Block *self = this;
  Block **sharedBlock = &self;
  /// The home of operations in no block.
  static Block *const none;
};

inline void BlockOperand::insert(Block *newBlock) {
  block = newBlock;
  if (block)
    link(&block->firstUse);
}

}  // namespace pyxo
