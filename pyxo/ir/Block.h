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

  /// The operation that has this successor.
  Operation *getOwner() const { return owner; }
  Block *get() const { return block; }
  void set(Block *newBlock) {
    unlink();
    insert(newBlock);
  }
  void drop() { set(nullptr); }
  /// The index of this successor in its operation.
  unsigned getOperandNumber() const;

private:
  void insert(Block *newBlock);

  Operation *owner;
  Block *block = nullptr;
};

/// A list of operations, with arguments. Owns both.
class PYXO_EXPORT Block : public detail::ListNode<Block>, public AmongOperations {
public:
  using iterator = detail::IntrusiveList<Operation>::iterator;

  /// Not `= default`: `new Block()` would then first fill the whole block with zeros, which takes time.
  Block() {}
  Block(const Block &) = delete;
  Block &operator=(const Block &) = delete;
  ~Block();

  /// The region that contains the block, or null.
  Region *getParent() const { return parent; }
  /// The operation that contains the block's region, or null.
  Operation *getParentOp() const;
  bool isEntryBlock() const;
  /// Unlinks the block and destroys it with everything inside.
  void erase();
  void moveBefore(Region *region, Block *before);

  dosk::ArrayRef<BlockArgument> getArguments() const { return arguments; }
  /// Null if there are fewer arguments.
  BlockArgument getArgument(unsigned index) const {
    return index < arguments.size() ? arguments[index] : BlockArgument();
  }
  unsigned getNumArguments() const { return static_cast<unsigned>(arguments.size()); }
  bool args_empty() const { return arguments.empty(); }
  TypeRange getArgumentTypes() const;
  BlockArgument addArgument(Type type, Location location);
  BlockArgument insertArgument(unsigned index, Type type, Location location);
  void eraseArgument(unsigned index);

  /// A loop must not erase or move its current operation: take the next one first, or use `Operation::walk`.
  iterator begin() const { return operations.begin(); }
  iterator end() const { return operations.end(); }
  bool empty() const { return operations.empty(); }
  Operation &front() const { return *operations.getFirst(); }
  Operation &back() const { return *operations.getLast(); }
  size_t size() const;
  void push_back(Operation *op) { insert(nullptr, op); }
  /// Inserts an operation before `before`, or at the end if that is null. The block then owns the operation.
  void insert(Operation *before, Operation *op);
  /// Unlinks an operation. The caller then owns the operation.
  void remove(Operation *op);
  /// Moves the operations of `source` from `from` up to, but not including, `to` (null: up to the end) in
  /// front of `before`. The time grows with the number of moved operations. If these are most operations of
  /// both blocks, only the first such move takes that long. Later ones grow with the number of the others.
  void splice(Operation *before, Block &source, Operation *from, Operation *to);
  void clear();

  /// The last operation, even if it is not a terminator. Null if the block is empty.
  Operation *getTerminator() const { return operations.getLast(); }
  bool mightHaveTerminator() const;

  detail::UseRange<BlockOperand> getUses() const { return detail::UseRange<BlockOperand>(firstUse); }
  bool use_empty() const { return firstUse == nullptr; }
  BlockRange getSuccessors() const;

  /// The operation in this block that is `op` or contains `op`; null if there is none.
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

  /// The list of blocks that contains this block, or null.
  const detail::IntrusiveList<Block> *getList() const;
  void renumberArgumentsFrom(unsigned index);
  void link(Operation *before, Operation *op);
  /// Moves operations one by one, from `source` or, if that is null, from a chain that is in no block.
  void moveOneByOne(Operation *before, Block *source, Operation *from, Operation *to);
  /// Whether the operations that `splice` moves are many more than all other operations in the two blocks.
  bool movesMost(const Block &source, Operation *from, Operation *to) const;
  /// Gives a newly linked operation an order number between the numbers of its neighbours.
  void numberOperation(Operation *op);
  void spreadNumbers(Operation *op);

  Region *parent = nullptr;
  BlockOperand *firstUse = nullptr;
  detail::IntrusiveList<Operation> operations;
  std::vector<BlockArgument> arguments;
  /// An operation finds its block in two steps: it stores `sharedBlock`, the address of a pointer to the
  /// block. So `splice` can move all operations of a block at once, by changing this one pointer.
  ///
  /// At first, the pointer is `self`. Before the first such move, `splice` puts it into allocated memory,
  /// because it may be needed longer than the block.
  Block *self = this;
  Block **sharedBlock = &self;
  /// The `sharedBlock` of operations that are in no block points to this null pointer.
  static Block *const none;
};

inline void BlockOperand::insert(Block *newBlock) {
  block = newBlock;
  if (block)
    link(&block->firstUse);
}

}  // namespace pyxo
