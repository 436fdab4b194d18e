#pragma once

#include "pyxo/ir/IRMapping.h"
#include "pyxo/rewrite/ChangeLog.h"
#include "pyxo/rewrite/TypeConverter.h"

namespace pyxo::detail {

/// The casts between old and new types during a conversion. Listeners are not notified of them.
///
/// For example, a conversion changes i32 to i64. It has patterns for "x.value" and "x.add", but not for
/// "x.print". Before the first pattern, there are no pending casts:
///
///     %a = "x.value"() : () -> i32
///     "x.add"(%a) : (i32) -> ()
///     "x.print"(%a) : (i32) -> ()
///
/// The first pattern replaces "x.value" by "y.value". Both users still need the old type. So a stand-in,
/// which is a pending cast to the old type, replaces %a:
///
///     %b = "y.value"() : () -> i64
///     %a = pending cast %b : i64 to i32
///     "x.add"(%a) : (i32) -> ()
///     "x.print"(%a) : (i32) -> ()
///
/// The pattern for "x.add" receives %b, the input of the stand-in. While the pattern runs, there may be other
/// pending casts:
/// - If its converter asks for f32, the pattern receives the result of a pending cast from %b to f32.
/// - %b has only one use, the stand-in, but the program uses it twice. Patterns may ask whether a value has
///   only one use. So a pending cast without results also uses %b.
///
/// After each pattern, the pending casts without users are removed. Here only the stand-in stays, for
/// "x.print":
///
///     %b = "y.value"() : () -> i64
///     %a = pending cast %b : i64 to i32
///     "y.add"(%b) : (i64) -> ()
///     "x.print"(%a) : (i32) -> ()
///
/// At the end, ConversionCasts makes a real cast of each pending cast that is left.
///
/// Patterns may look up where a value is defined, insert operations there, and copy or move pending casts. So
/// a pending cast with users stands behind its inputs and before its users. Only a pattern that moves a user
/// can put it before the cast; ConversionCasts then gives this user its own cast. If an input is replaced by
/// a value that is defined later, the pending cast moves behind this value. Few programs need this: without
/// it, 18 of 8.6 million random conversions fail.
class PendingCasts {
public:
  struct CastInfo {
    /// The converter that makes the real cast. Null until a pattern with a converter uses the cast.
    const TypeConverter *converter = nullptr;
    /// The type before the conversion; null for a stand-in.
    Type originalType;
    /// How often `inUse` contains the cast.
    size_t holdCount = 0;
    /// For a stand-in: the types that the converter gave for the old value. Its answer for the stand-in could
    /// differ, because converters may look at the value.
    std::optional<dosk::SmallVector<Type, 2>> types = {};

    bool isStandIn() const { return !originalType; }
  };
  using Values = dosk::SmallVector<Value, 2>;
  using Uses = dosk::SmallVector<OpOperand *, 4>;

  /// Limits how many values may replace one value, since their number can double with each replacement.
  static constexpr size_t maxValues = 10'000;

  /// Exists while a pattern is applied to an operation. Until its end, the pending casts that the pattern
  /// makes or uses stay, even without users. Turns nest if a pattern converts a region.
  class Turn {
  public:
    Turn(PendingCasts &casts, Operation *op) : casts(casts), start(casts.inUse.size()) {
      casts.holdOperands(op);
    }
    ~Turn() { casts.endTurn(start); }
    Turn(const Turn &) = delete;

  private:
    PendingCasts &casts;
    size_t start;
  };

  /// Exists while a function of the rewriter changes the program. At its end, the pending casts that this
  /// function has made or unlinked get their places.
  class Placement {
  public:
    explicit Placement(PendingCasts &casts) : casts(casts), start(casts.inUse.size()) {}
    ~Placement() { casts.placeUsed(start); }
    Placement(const Placement &) = delete;

    /// Unlinks all pending casts that the function has made or used, so that they get new places. Must be
    /// called if their users have moved.
    void unlinkAll() {
      for (size_t i = start; i < casts.inUse.size(); ++i)
        casts.remove(casts.inUse[i]);
    }

  private:
    PendingCasts &casts;
    size_t start;
  };

  PendingCasts(ChangeLog &log, PYXOContext *context)
      : log(log), name("builtin.unrealized_conversion_cast", context) {}

  /// Null if the operation is no pending cast.
  const CastInfo *getInfo(const Operation *op) const {
    return op && op->getName() == name ? infos.find(op) : nullptr;
  }
  bool isPendingCast(const Operation *op) const { return getInfo(op) != nullptr; }
  /// The operands of a pending cast, with the latest values instead of stand-ins.
  Values getInputs(Operation *cast) const;
  /// The values that can be used in place of a cast of `inputs` to `types`; empty if a cast is needed. `info`
  /// belongs to this cast.
  Values findOriginals(Values inputs, TypeRange types, const CastInfo &info) const;
  /// The pending casts that were made while the log grew from `start` to `end` entries.
  dosk::SmallVector<Operation *, 4> getMade(size_t start, size_t end) const;

  // Called while a pattern runs, so during a `Turn`.

  /// Returns the values that replaced a value, converted to the types that the converter asks for. `point`
  /// is a place before the users of the results, for pending casts that have no better place.
  dosk::LogicalResult convert(Value value, const TypeConverter *converter, OpBuilder::InsertPoint point,
                              dosk::SmallVectorImpl<Value> &results);
  /// Replaces all uses of a value. Returns the changed uses, and sets `replacement` to their new value: to
  /// `to` if that is one value of the same type, otherwise to a stand-in.
  Uses replaceUses(Value from, ValueRange to, const TypeConverter *converter, Value &replacement);
  /// Replaces the uses that `shouldReplace` accepts. Also asks it about the users of pending casts that were
  /// made from the value. Returns the changed uses.
  Uses replaceUsesWithIf(Value from, ValueRange to, const TypeConverter *converter,
                         dosk::function_ref<bool(OpOperand &)> shouldReplace, bool &replacesAll);
  /// Must be called before an operation may lose operands. At the end of the turn, their pending casts are
  /// removed if they have no users.
  void holdOperands(Operation *op);
  /// Unlinks all pending casts in an operation, or the operation if it is one. Must be called before an
  /// operation or the block around it is erased.
  void takeOut(Operation *op);
  /// Copies a pending cast. `mapping` replaces its inputs, and the inputs of the casts that define them.
  Operation *clone(Operation *cast, IRMapping &mapping, OpBuilder::InsertPoint point);
  /// Completes the copy of an operation: copies of pending casts are pending casts too.
  void completeCopy(Operation *original, IRMapping &mapping);

  // Called between patterns, or at the end of the conversion.

  /// Forgets the pending casts whose creation was undone.
  void forgetUndone();
  /// Inserts a pending cast, or moves it.
  void insert(Operation *cast, OpBuilder::InsertPoint point);
  Operation *copy(Operation *cast, ValueRange inputs, OpBuilder::InsertPoint point);
  void removeAll();

private:
  struct Made {
    Operation *cast;
    /// The index of the entry in the log that records the creation of the cast.
    size_t logEntry;
  };

  Operation *make(Location location, ValueRange inputs, TypeRange types, const CastInfo &newInfo);
  void add(Operation *cast, const CastInfo &newInfo);
  /// Keeps the pending cast until the end of the turn.
  void hold(Operation *cast) {
    inUse.push_back(cast);
    ++infos.find(cast)->holdCount;
  }
  /// Holds the pending cast that defines the value, if any. Inserts it at `point` if it is unlinked.
  void holdDefinition(Value value, OpBuilder::InsertPoint point = {});
  void remove(Operation *cast);
  /// Unlinks a pending cast whose new operand is defined behind it. `placeUsed` inserts it again.
  void keepBehindInput(OpOperand &use);
  /// Inserts the unlinked casts with users that were made or used since `start`.
  void placeUsed(size_t start);
  void endTurn(size_t start);
  /// Returns `user`, or, if it is a pending cast, an operation that uses the result of the cast.
  Operation *findUser(Operation *user) const;
  /// The innermost region that contains all users; null if no user is in a region.
  Region *findRegionOfUsers(Operation *cast) const;
  void placeForUsers(Operation *cast);
  /// Converts `value` to the types that the converter asks for. At first, `parts` are the values that
  /// replaced `value`; afterwards, the converted ones.
  dosk::LogicalResult adapt(Value value, Values &parts, const TypeConverter &converter,
                            OpBuilder::InsertPoint point);
  /// Returns a pending cast for `value`, from `parts` to `types`. Reuses the last one for this value if it
  /// has no users. Otherwise each use gets its own cast, because patterns may count uses.
  Operation *provideCast(Value value, ValueRange parts, TypeRange types, const TypeConverter &converter,
                         OpBuilder::InsertPoint point);
  /// The uses of a value, except by the pending casts that compute `replacement`.
  Uses getUses(Value value, Value replacement) const;
  /// Returns the new value if there is only one, with the type of the old value; otherwise a stand-in.
  Value makeStandIn(Value old, ValueRange values, const TypeConverter *converter);
  /// Returns the value that replaces `value` in a copied operation. If a pending cast defines `value`, and an
  /// input of this cast is mapped, returns the result of a copy of the cast.
  Value getMapped(Value value, IRMapping &mapping);
  /// Returns the value and its copies. If a pending cast defines the value, `getMapped` may have copied this
  /// cast in the current turn, and some users of the value may now use the result of a copy.
  dosk::SetVector<Value> getWithCopies(Value value) const;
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
  /// The last result of `provideCast` for each value.
  PointerMap<Operation *> lastCasts;
};

}  // namespace pyxo::detail
