#pragma once

#include "pyxo/ir/IRMapping.h"
#include "pyxo/rewrite/ChangeLog.h"
#include "pyxo/rewrite/TypeConverter.h"

namespace pyxo::detail {

/// The casts between old and new types during a conversion. Listeners are not notified of them.
/// ConversionCasts replaces the casts that still have users at the end by real casts.
///
/// There are two kinds. A stand-in is a value of the old type for the users that are not converted yet. The
/// other kind converts an operand to the types that a pattern's converter asks for.
///
/// Patterns may look up where a value is defined, insert operations there, and copy or move pending casts. So
/// a pending cast with users is always behind its inputs and before its users.
class PendingCasts {
public:
  struct CastInfo {
    /// The converter that makes the real cast. Null until a pattern with a converter uses the cast.
    const TypeConverter *converter = nullptr;
    /// The type before the conversion; null for a stand-in.
    Type originalType;
    /// How often `inUse` contains the cast.
    size_t holders = 0;
    /// For a stand-in: the types that the converter gave for the old value. They may depend on the value.
    std::optional<dosk::SmallVector<Type, 2>> types = {};

    bool isStandIn() const { return !originalType; }
  };
  using Values = dosk::SmallVector<Value, 2>;

  /// Limits how many values may replace one value, since their number can double with each replacement.
  static constexpr size_t maxValues = 10'000;

  PendingCasts(ChangeLog &log, PYXOContext *context)
      : log(log), name("builtin.unrealized_conversion_cast", context) {}

  /// Null if the operation is no pending cast.
  const CastInfo *getInfo(const Operation *op) const {
    return op && op->getName() == name ? infos.find(op) : nullptr;
  }
  bool isPendingCast(const Operation *op) const { return getInfo(op) != nullptr; }

  // A turn is one application of a pattern. Turns may nest. A turn is identified by the value that
  // `countInUse` had when it began.

  /// Must be called when a turn begins, and before an operation may lose operands. At the end of the turn,
  /// the operands' pending casts are removed if they have no users. Returns the value of `countInUse` before.
  size_t useOperands(Operation *op);
  void endTurn(size_t turn);
  /// Keeps the pending cast that defines the value, if any, until the end of the turn. Inserts it at `point`,
  /// if that is set and the cast is unlinked.
  void use(Value value, OpBuilder::InsertPoint point);
  /// Unlinks a pending cast, before the operation or block around it is erased.
  void takeOut(Operation *cast);
  /// Unlinks a pending cast whose new operand is defined behind it. `placeUsed` inserts it again.
  void keepBehindInput(OpOperand &use);
  /// Inserts the unlinked casts with users that were made or used since `start`.
  void placeUsed(size_t start);
  /// Moves all casts that were made or used since `start`, after their users have moved.
  void placeAgain(size_t start);
  size_t countInUse() const { return inUse.size(); }
  void takeAllOut();
  void insert(Operation *cast, OpBuilder::InsertPoint point);
  /// Returns the values that replaced a value, converted to the types that the converter asks for.
  dosk::LogicalResult convert(Value value, const TypeConverter *converter, OpBuilder::InsertPoint place,
                              dosk::SmallVectorImpl<Value> &results);

  /// The uses of a value, except by the pending casts that compute `replacements`.
  dosk::SmallVector<OpOperand *, 4> getUses(Value value, ValueRange replacements) const;
  /// Returns the new value if there is only one, with the type of the old value; otherwise a stand-in.
  Value makeStandIn(Value old, ValueRange values, const TypeConverter *converter);
  /// Returns the mapped value. Copies a pending cast if its inputs are mapped.
  Value getCopy(Value value, IRMapping &mapping);
  /// Returns the value and its copies. If a pending cast defines the value, `getCopy` may have copied this
  /// cast in the current turn, and some users of the value may now use the result of a copy.
  dosk::SetVector<Value> getWithCopies(Value value) const;
  Operation *clone(Operation *cast, IRMapping &mapping, OpBuilder::InsertPoint point);
  /// Completes the copy of an operation: copies of pending casts are pending casts too.
  void addCopy(Operation *original, IRMapping &mapping);

  /// The operands of a pending cast, with the latest values instead of stand-ins.
  Values getInputs(Operation *cast) const;
  /// The pending casts that were made while the log grew from `start` to `end` entries.
  dosk::SmallVector<Operation *, 4> getMade(size_t start, size_t end) const;
  void forgetUndone();

private:
  struct Made {
    Operation *cast;
    size_t change;
  };

  Operation *make(Location location, ValueRange inputs, TypeRange types, const CastInfo &newInfo);
  void add(Operation *cast, const CastInfo &newInfo);
  /// Keeps the pending cast until the end of the turn.
  void hold(Operation *cast) {
    inUse.push_back(cast);
    ++infos.find(cast)->holders;
  }
  void remove(Operation *cast);
  /// Returns `user`, or, if it is a pending cast, an operation that uses the result of the cast.
  Operation *findUser(Operation *user) const;
  /// The innermost region that contains all users; null if no user is in a region.
  Region *findRegionOfUsers(Operation *cast) const;
  void placeForUsers(Operation *cast);
  /// Converts `parts`, the values that replaced `value`, to the types that the converter asks for.
  dosk::LogicalResult adapt(Value value, Values &parts, const TypeConverter &converter,
                            OpBuilder::InsertPoint point);
  /// Follows stand-ins to the latest values. Fails after `maxValues` steps.
  bool findNewest(Value value, Values &newest) const;

  ChangeLog &log;
  OperationName name;
  PointerMap<CastInfo> infos;
  std::vector<Made> made;
  /// The pending casts that the current turns made or used.
  std::vector<Operation *> inUse;
  /// The copies that the current turns made of each pending cast.
  PointerMap<std::vector<Operation *>> copies;
  /// The pending cast that a pattern received last for each value.
  PointerMap<Operation *> answers;
};

}  // namespace pyxo::detail
