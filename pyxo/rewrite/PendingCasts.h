#pragma once

#include "pyxo/ir/IRMapping.h"
#include "pyxo/rewrite/ChangeLog.h"
#include "pyxo/rewrite/TypeConverter.h"

namespace pyxo::detail {

/// The casts between old and new types while a conversion runs. Listeners don't hear of them. ConversionCasts
/// makes real casts of those that are still used at the end.
///
/// There are two kinds. A stand-in replaces a value that became values of other types, for users that are not
/// converted yet. The other kind is made for a pattern whose converter asks for other types than a value has.
///
/// Patterns may look at the definition of any value, insert operations there and copy or move what they find.
/// So a pending cast in use always stands behind its inputs and before all its users.
class PendingCasts {
public:
  struct CastInfo {
    /// Makes the real cast; null until a pattern with a converter uses the cast.
    const TypeConverter *converter = nullptr;
    /// The type before the conversion; null for a stand-in.
    Type originalType;
    /// How often it is in `inUse`.
    size_t holders = 0;

    bool isStandIn() const { return !originalType; }
  };
  using Values = dosk::SmallVector<Value, 2>;

  /// A value may become two, each of these two again, and so on. No more than this are followed.
  static constexpr size_t maxValues = 10'000;

  PendingCasts(ChangeLog &log, PYXOContext *context)
      : log(log), name("builtin.unrealized_conversion_cast", context) {}

  /// Null when the operation is no pending cast.
  const CastInfo *getInfo(const Operation *op) const {
    return op && op->getName() == name ? infos.find(op) : nullptr;
  }
  bool isPendingCast(const Operation *op) const { return getInfo(op) != nullptr; }

  // The application of a pattern. Applications may nest: each is known by `countInUse` when it began.

  size_t beginTurn(Operation *op);
  void endTurn(size_t turn);
  /// Unlinks a pending cast, before the operation or block that contains it is erased.
  void takeOut(Operation *cast);
  /// Takes a pending cast out if its operand has become a value that is defined later.
  void keepBehindInput(OpOperand &use);
  /// Puts a new stand-in beside the operation that is replaced, if its inputs come before. That takes no
  /// search.
  void placeBeside(Value standIn, Value old);
  /// Gives a place to the pending casts that were made or taken out since then and are used.
  void placeUsed(size_t start);
  /// Gives a new place to all that were made or used since then, after their users have moved.
  void placeAgain(size_t start);
  size_t countInUse() const { return inUse.size(); }
  void takeAllOut();
  /// The values that have replaced a value, by way of a pending cast if the converter asks for other types.
  dosk::LogicalResult convert(Value value, const TypeConverter *converter, OpBuilder::InsertPoint place,
                              dosk::SmallVectorImpl<Value> &results);

  // Replacing values.

  /// The uses of a value, except by pending casts that the replacements are made of.
  dosk::SmallVector<OpOperand *, 4> getUses(Value value, ValueRange replacements) const;
  /// The only new value if it has the type of the old one, else a stand-in.
  Value makeStandIn(Value old, ValueRange values, const TypeConverter *converter);
  /// The mapped value. A pending cast of mapped values is copied for it.
  Value getCopy(Value value, IRMapping &mapping);
  /// The value and, for the result of a pending cast, the same result of its copies that the current pattern
  /// made. An operation that used the value before may use a copy now.
  dosk::SetVector<Value> getWithCopies(Value value) const;
  Operation *clone(Operation *cast, IRMapping &mapping, OpBuilder::InsertPoint point);
  /// Completes the copy of an operation: copies of pending casts are pending casts, too.
  void addCopy(Operation *original, IRMapping &mapping);

  /// The operands of a pending cast, with the latest values in place of stand-ins.
  Values getInputs(Operation *cast) const;
  /// The pending casts that were made between two sizes of the log.
  dosk::SmallVector<Operation *, 4> getMade(size_t start, size_t end) const;
  void forgetUndone();

private:
  struct Made {
    Operation *cast;
    size_t change;
  };

  Operation *make(Location location, ValueRange inputs, TypeRange types, const CastInfo &newInfo);
  void add(Operation *cast, const CastInfo &newInfo);
  /// Keeps the pending cast until the end of the application.
  void hold(Operation *cast) {
    inUse.push_back(cast);
    ++infos.find(cast)->holders;
  }
  void remove(Operation *cast);
  void insert(Operation *cast, OpBuilder::InsertPoint point);
  /// The operation itself, or one that uses it if it is a pending cast.
  Operation *findUser(Operation *user) const;
  /// The innermost region that contains all users; null if none of them is in a region.
  Region *findRegionOfUsers(Operation *cast) const;
  void placeForUsers(Operation *cast);
  /// Holds the pending cast that a value comes from, if any, and makes sure that it has a place.
  void use(Value value, OpBuilder::InsertPoint point);
  /// Converts the values that have replaced a value to the types that the converter asks for.
  dosk::LogicalResult adapt(Value value, Values &parts, const TypeConverter &converter,
                            OpBuilder::InsertPoint point);
  /// Follows stand-ins to the latest values, and tells whether others use one of them. False if there are too
  /// many.
  bool findNewest(Value value, Values &newest, bool &isShared) const;

  ChangeLog &log;
  OperationName name;
  PointerMap<CastInfo> infos;
  std::vector<Made> made;
  /// What the current applications have made or used.
  std::vector<Operation *> inUse;
  /// The copies that the current applications have made of pending casts.
  PointerMap<std::vector<Operation *>> copies;
  /// The pending cast that a pattern was given last, by the value that it asked for.
  PointerMap<Operation *> answers;
};

}  // namespace pyxo::detail
