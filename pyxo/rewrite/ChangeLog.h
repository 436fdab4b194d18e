#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <vector>

#include "dosk/OrderedSet.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/PointerMap.h"

namespace pyxo::detail {

/// What an operation holds itself: apart from its regions, but for what they take when they are entered.
class SavedOperation {
public:
  explicit SavedOperation(Operation *op);
  ~SavedOperation();
  SavedOperation(const SavedOperation &) = delete;

  void restore() const;
  bool isUnchanged() const;
  bool hasSameSuccessors() const { return op->getSuccessors() == successors; }
  /// Whether somebody has erased arguments, which nothing can bring back.
  bool hasLostArguments() const;

private:
  /// What the first block of a region took.
  struct Arguments {
    Block *block;
    dosk::SmallVector<BlockArgument, 1> values;
    dosk::SmallVector<Type, 1> types;

    bool areSame() const { return block->getArguments() == dosk::ArrayRef<BlockArgument>(values); }
  };

  PropertyRef getProperties() const {
    return PropertyRef(op->getName().getPropertiesTypeID(), properties.get());
  }

  Operation *op;
  DictionaryAttr attributes;
  dosk::SmallVector<Value, 4> operands;
  dosk::SmallVector<Block *, 2> successors;
  dosk::SmallVector<Type, 1> resultTypes;
  dosk::SmallVector<Arguments, 1> arguments;
  std::unique_ptr<uint64_t[]> properties;
};

/// Changes that were made to IR, so that they can be taken back, newest first.
///
/// What is erased only leaves its place, and what was made goes when its making is taken back. So whatever an
/// entry names is alive as long as the entry is.
class ChangeLog {
public:
  explicit ChangeLog(Operation *root) { addRecord(root); }
  ~ChangeLog() { commit(); }

  size_t size() const { return changes.size(); }
  void undo(size_t start);
  /// Forgets how to undo anything, and destroys what was erased.
  void commit();

  // Changes that have just been made.

  void addInserted(Operation *op, OpBuilder::InsertPoint previous);
  void addInserted(Block *block, Region *previous, Block *previousNext);
  /// All operations from `first` to `last` have moved from the end of a block to another place in a row.
  void addMoved(Operation *first, Operation *last, Block *previous) {
    Change &change = add(Kind::MovedRange, first);
    change.before = last;
    change.block = previous;
  }
  /// Pending casts are no part of the program, and nothing that happens to them counts as a change.
  void addPendingCast(Operation *cast) {
    add(Kind::PendingCast, cast);
    records.erase(cast);
  }
  /// `previous` is unset when it was in no block.
  void addMoved(Operation *op, OpBuilder::InsertPoint previous) {
    Change &change = add(Kind::Moved, op);
    change.block = previous.getBlock();
    change.before = previous.getOperation();
  }
  /// Somebody has changed the operation and said so.
  void addModified(Operation *op) { add(Kind::Modified, op); }
  /// Somebody tried what a conversion must not do.
  void addRefused() { add(Kind::Refused, nullptr); }

  // Changes that are made here.

  void erase(Operation *op);
  /// And all operations in it.
  void erase(Block *block);
  void setOperand(OpOperand &use, Value value);
  void setSuccessor(BlockOperand &use, Block *block);

  /// Another value stands for this one, which is about to go, should somebody ask for it.
  void setReplacement(Value value, Value replacement) {
    add(Kind::Replacement, nullptr).value = value;
    replacements.insert(value.getAsOpaquePointer(), replacement);
  }

  /// To be called before an operation is changed in place.
  const SavedOperation &save(Operation *op);
  /// Takes back what was changed in place since the operation was saved, which was after that place in the
  /// log.
  void restore(Operation *op, size_t start);

  // What has happened since a place in the log.

  bool isErased(const Operation *op) const {
    const Record *life = records.find(op);
    return life && life->isErased;
  }
  /// Whether the operation is somewhere else than in the root.
  bool isOutside(Operation *op, const Operation *root) const;
  /// Whether the value is in nothing any more, or in what was erased.
  bool isGone(Value value) const {
    Region *region = value.getParentRegion();
    return !region || (region->getParentOp() && isErased(region->getParentOp()));
  }
  /// The value itself, unless something stands for it.
  Value getLatest(Value value) const {
    const Value *next;
    while ((next = replacements.find(value.getAsOpaquePointer())) && *next != value)
      value = *next;
    return value;
  }
  /// Whether a pattern has changed anything.
  bool hasChanges(size_t start) const;
  /// Whether nothing that was refused happened, and no erased block is still a successor.
  bool checkSoundness(size_t start) const;
  /// Operations made or modified since then that are still there, each once, those in an operation behind it.
  /// With a root, only those outside of it, but also what has only moved or uses another value or block.
  dosk::SetVector<Operation *> getNewOrModified(size_t start, Operation *root = nullptr) const;
  /// Operations that are still there and have been led to other blocks in place.
  dosk::SetVector<Operation *> getWithNewSuccessors(size_t start) const;
  /// Whether the operation was there before the first change.
  bool isOriginal(const Operation *op) const { return !isMadeSince(op, 0); }

private:
  enum class Kind : uint8_t {
    Made,
    Moved,
    MovedRange,
    Erased,
    MadeBlock,
    MovedBlock,
    ErasedBlock,
    Saved,
    /// It was saved for a modification that then was none.
    Cancelled,
    Modified,
    Operand,
    Successor,
    Replacement,
    PendingCast,
    Refused,
  };
  /// The operands and successors of an erased operation and of all in it, in the order of a walk.
  struct References {
    std::vector<Value> operands;
    std::vector<Block *> successors;
  };
  /// The region that a block was in, unless it belongs to no operation and may not live long, and its
  /// neighbours.
  struct BlockPosition {
    Region *region;
    Block *previous;
    Block *next;
  };
  struct Record {
    /// How long the log was when the operation was first heard of.
    size_t firstEntry : 63;
    size_t isErased : 1;
  };
  struct Change {
    Kind kind;
    /// Whether a new block had no operations yet: what has come into it since was heard of by itself.
    bool wasEmpty = false;
    /// Which operand or successor.
    unsigned index = 0;
    Operation *op = nullptr;
    /// The block that it is about, that the operation was in or that was the successor.
    Block *block = nullptr;
    /// The operation behind the old place, or the last of several.
    Operation *before = nullptr;
    Value value;
    std::unique_ptr<SavedOperation> saved;
    std::unique_ptr<References> references;
    std::unique_ptr<BlockPosition> place;
  };

  Change &add(Kind kind, Operation *op) {
    Change &change = changes.emplace_back();
    change.kind = kind;
    change.op = op;
    return change;
  }
  /// A walk that costs nothing where an operation holds no others, as most do.
  template <WalkOrder order = WalkOrder::PostOrder, class Callback>
  static void visit(Operation *op, Callback callback) {
    if (op->getNumRegions() == 0)
      callback(op);
    else
      op->walk<order>(callback);
  }
  void addRecord(Operation *op) {
    visit(op, [&](Operation *nested) { records.insert(nested, {changes.size(), 0}); });
  }
  bool isMadeSince(const Operation *op, size_t start) const {
    const Record *life = records.find(op);
    return !life || life->firstEntry > start;
  }
  static void rememberPlace(Change &change, Region *region, Block *next);
  void restoreReferences(const Change &change);
  void undo(Change &change);
  void putBack(const Change &change);
  static void destroy(const std::vector<Operation *> &operations, const std::vector<Block *> &blocks);

  std::deque<Change> changes;
  PointerMap<Record> records;
  PointerMap<Value> replacements;
  /// What is being taken back has been unlinked, and is destroyed at the end of it.
  std::vector<Operation *> unmadeOperations;
  std::vector<Block *> unmadeBlocks;
  /// Where blocks wait whose region is gone.
  BlockKeeper detached;
};

}  // namespace pyxo::detail
