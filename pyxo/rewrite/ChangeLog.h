#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <ranges>
#include <vector>

#include "dosk/OrderedSet.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/PointerMap.h"

namespace pyxo::detail {

/// Saves the attributes, properties, operands, successors and result types of an operation, and the arguments
/// of the first block in each of its regions.
class SavedOperation {
public:
  explicit SavedOperation(Operation *op);
  ~SavedOperation();
  SavedOperation(const SavedOperation &) = delete;

  void restore() const;
  bool isUnchanged() const;
  bool hasSameSuccessors() const { return op->getSuccessors() == successors; }
  /// Whether arguments were erased, which can't be undone.
  bool hasLostArguments() const;

private:
  /// The arguments of a region's first block.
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

/// Records changes to IR, to undo them newest first. Erased operations are only unlinked, and new ones are
/// destroyed when their creation is undone. So all that an entry refers to exists as long as the entry.
class ChangeLog {
public:
  explicit ChangeLog(Operation *startOperation) { addRecord(startOperation); }
  ~ChangeLog() { commit(); }

  size_t size() const { return changes.size(); }
  void undo(size_t start);
  /// Forgets all changes, and destroys the erased operations and blocks.
  void commit();

  // Recording changes. The functions `add...` record a change that was already made.

  void addInserted(Operation *op, OpBuilder::InsertPoint previous);
  void addInserted(Block *block, Region *previous, Block *previousNext);
  /// The operations from `first` to `last` have moved together. Before, they were at the end of the block
  /// `previous`.
  void addMoved(Operation *first, Operation *last, Block *previous) {
    Change &change = add(Kind::MovedRange, first);
    change.before = last;
    change.block = previous;
  }
  /// Records a new pending cast. It isn't part of the program, so changes of it don't count.
  void addPendingCast(Operation *cast) {
    add(Kind::PendingCast, cast);
    records.erase(cast);
  }
  /// `previous` is unset if the operation was in no block.
  void addMoved(Operation *op, OpBuilder::InsertPoint previous) {
    Change &change = add(Kind::Moved, op);
    change.block = previous.getBlock();
    change.before = previous.getOperation();
  }
  /// A pattern reported that it changed the operation.
  void addModified(Operation *op) { add(Kind::Modified, op); }
  /// A pattern tried a change that a conversion can't allow.
  void addRefused() { add(Kind::Refused, nullptr); }

  void erase(Operation *op);
  /// Also erases all operations in the block.
  void erase(Block *block);
  void setOperand(OpOperand &use, Value value);
  void setSuccessor(BlockOperand &use, Block *block);

  /// Must be called before `value` is erased, so that patterns can still look up its replacement.
  void setReplacement(Value value, Value replacement) {
    add(Kind::Replacement, nullptr).value = value;
    replacements.insert(value.getAsOpaquePointer(), replacement);
  }

  /// Must be called before an operation is changed in place.
  const SavedOperation &save(Operation *op);

  // Queries. `start` is the size that the log had at an earlier time: only changes since then count.

  bool isErased(const Operation *op) const {
    const Record *record = records.find(op);
    return record && record->isErased;
  }
  /// Whether the operation still exists, but not in `startOperation`.
  bool isOutside(Operation *op, const Operation *startOperation) const;
  /// Whether the value's operation or block was removed or erased.
  bool isGone(Value value) const {
    Region *region = value.getParentRegion();
    return !region || (region->getParentOp() && isErased(region->getParentOp()));
  }
  /// The value's latest replacement, or the value itself.
  Value getLatest(Value value) const {
    const Value *next;
    while ((next = replacements.find(value.getAsOpaquePointer())) && *next != value)
      value = *next;
    return value;
  }
  bool hasChanges(size_t start) const;
  /// False if a pattern tried a change that is not allowed, or if an erased block is still a successor.
  bool checkSoundness(size_t start) const;
  /// Returns the operations that were created or modified since `start`, except erased ones. New ones precede
  /// their nested operations. If `startOperation` is given, skips the operations inside it, and adds those
  /// that were only moved, or only got new operands or successors.
  dosk::SetVector<Operation *> getNewOrModified(size_t start, Operation *startOperation = nullptr) const;
  /// Existing operations whose successors were changed in place.
  dosk::SetVector<Operation *> getWithNewSuccessors(size_t start, size_t end) const;
  /// Whether the operation existed before the first change.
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
  /// A block's former region, null if no operation owned it, and its former neighbours.
  struct BlockPosition {
    Region *region;
    Block *previous;
    Block *next;
  };
  struct Record {
    /// The size of the log when the operation was recorded first.
    size_t firstEntry : 63;
    size_t isErased : 1;
  };
  struct Change {
    Kind kind;
    /// For a new block: whether it was empty. Operations inserted later have their own entries.
    bool wasEmpty = false;
    /// The number of the operand or successor.
    unsigned index = 0;
    Operation *op = nullptr;
    /// Depending on the kind: the changed block, the operation's old block, or its old successor.
    Block *block = nullptr;
    /// The next operation at the old place, or the last operation of a moved range.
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
  /// The changes between two sizes of the log.
  auto getChanges(size_t start, size_t end) const {
    return std::ranges::subrange(changes.begin() + static_cast<std::ptrdiff_t>(start),
                                 changes.begin() + static_cast<std::ptrdiff_t>(end));
  }
  void addRecord(Operation *op) {
    op->walk([&](Operation *nested) { records.insert(nested, {changes.size(), 0}); });
  }
  bool isMadeSince(const Operation *op, size_t start) const {
    const Record *record = records.find(op);
    return !record || record->firstEntry > start;
  }
  static void rememberPlace(Change &change, Region *region, Block *next);
  void restoreReferences(const Change &change);
  void undo(Change &change);
  void putBack(const Change &change);
  static void destroy(const std::vector<Operation *> &operations, const std::vector<Block *> &blocks);

  std::deque<Change> changes;
  PointerMap<Record> records;
  PointerMap<Value> replacements;
  /// `undo` first unlinks new operations and blocks, then destroys them.
  std::vector<Operation *> unmadeOperations;
  std::vector<Block *> unmadeBlocks;
  /// Keeps the blocks of dropped regions, because `undo` may put them back.
  struct DetachedBlocks : DroppedRegionListener {
    /// Leaves `blocks` empty. Otherwise, its destructor would notify this listener.
    ~DetachedBlocks() override { blocks.clear(); }
    void notifyRegionDropped(Region &region) override { blocks.takeBlocks(region); }
    Region blocks;
  };
  DetachedBlocks detached;
};

}  // namespace pyxo::detail
