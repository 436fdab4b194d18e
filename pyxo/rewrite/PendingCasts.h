#pragma once

#include "pyxo/ir/IRMapping.h"
#include "pyxo/rewrite/ChangeLog.h"
#include "pyxo/rewrite/TypeConverter.h"

namespace pyxo::detail {

/// What a conversion owes its operations: while patterns run, a value that somebody needs in another type is
/// only promised.
///
/// A pending cast is a cast that nobody hears of. Its operands are the values that there are, its results
/// those that are needed. There are two kinds. A stand-in takes the place of a value that was replaced by
/// others, for those who still know the old one. The other kind is what a pattern is given when its converter
/// asks for other types than a value has. ConversionCasts keeps the pending casts when everything else is
/// done.
///
/// Patterns may look at where any value comes from, insert something there and copy what they find. So as
/// long as somebody uses a pending cast, it stands where the cast would.
class PendingCasts {
public:
  /// What a pending cast says besides its operands and results.
  struct CastInfo {
    /// Whose materialization is to keep it; null when no pattern has had one yet.
    const TypeConverter *converter = nullptr;
    /// What the operands stand for; null for a stand-in.
    Type originalType;
    /// How often it is among those that are in use.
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

  // A pattern's turn. Turns are nested: each is known by how many pending casts were in use when it began.

  size_t beginTurn(Operation *op);
  void endTurn(size_t turn);
  /// To be called when what is around a pending cast is about to go.
  void takeOut(Operation *cast);
  /// Gives another place to those that were taken out since then and are still used.
  void placeUsed(size_t start);
  size_t countInUse() const { return inUse.size(); }
  /// To be called when no pattern will have its turn any more.
  void takeAllOut();
  /// What stands behind the value by now, if that has the types that the converter asks for, else a pending
  /// cast of such.
  dosk::LogicalResult convert(Value value, const TypeConverter *converter, OpBuilder::InsertPoint place,
                              dosk::SmallVectorImpl<Value> &results);

  // Replacing values.

  /// Operands that use a value, but for those that the values in its place are made of.
  dosk::SmallVector<OpOperand *, 4> getUses(Value value, ValueRange replacements) const;
  /// A value like `old`, made of the new ones: the only one of them if it has the type, else a stand-in.
  Value makeStandIn(Value old, ValueRange values, const TypeConverter *converter);
  /// What a user gets in place of a value when others stand for some. Pending casts made of these are copied.
  Value getCopy(Value value, IRMapping &mapping, OpBuilder::InsertPoint otherwise);
  /// To be called for each operation that has been copied: a copy of a pending cast is one.
  void addCopy(Operation *original, IRMapping &mapping);

  /// Values of the types that others are a cast of, at once or by way of more casts; the values themselves if
  /// these are their types. None if there are none.
  static Values findSource(Values values, TypeRange types,
                           dosk::function_ref<ValueRange(Operation *)> getInputs);
  static Values findSource(const Values &values, TypeRange types) {
    return findSource(values, types, [](Operation *cast) { return ValueRange(cast->getOperands()); });
  }
  /// What a pending cast is made of by now.
  Values getInputs(Operation *cast) const;
  /// Pending casts made since a place in the log, the last one first.
  void forEach(size_t start, dosk::function_ref<void(Operation *)> callback) const;
  /// To be called when the log has been played back.
  void forgetUndone();

  /// Why a pattern that matched was of no use.
  std::string whyNoPatternWorked;

private:
  struct Made {
    Operation *cast;
    /// Its place in the log.
    size_t change;
  };

  Operation *make(Location location, ValueRange inputs, TypeRange types, const CastInfo &newInfo,
                  OpBuilder::InsertPoint otherwise);
  void add(Operation *cast, const CastInfo &newInfo);
  /// Until the end of the turn, the pending cast is in use.
  void hold(Operation *cast) {
    inUse.push_back(cast);
    ++infos.find(cast)->holders;
  }
  /// Gives a pending cast its place, unless it has one.
  void place(Operation *cast, OpBuilder::InsertPoint otherwise);
  /// The same for where a value comes from, if that is a pending cast. Until the end of the turn, it is in
  /// use.
  void use(Value value, OpBuilder::InsertPoint otherwise);
  void remove(Operation *cast);
  /// Gives the parts of a value the types that the converter asks for.
  dosk::LogicalResult adapt(Value value, Values &parts, const TypeConverter &converter,
                            OpBuilder::InsertPoint point);
  /// What stands behind a value by now, and whether somebody else waits for it, too. False when that is too
  /// much.
  bool findNewest(Value value, Values &newest, bool &isShared) const;

  ChangeLog &log;
  OperationName name;
  PointerMap<CastInfo> infos;
  std::vector<Made> made;
  /// Those that the turns that go on have to do with.
  std::vector<Operation *> inUse;
  /// What a pattern was given last when it asked for a value.
  PointerMap<Operation *> answers;
};

}  // namespace pyxo::detail
