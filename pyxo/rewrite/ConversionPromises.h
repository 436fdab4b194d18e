#pragma once

#include <map>

#include "pyxo/rewrite/ChangeLog.h"
#include "pyxo/rewrite/TypeConverter.h"

namespace pyxo::detail {

/// What a conversion owes its operations: while patterns run, a value that somebody needs in another type is
/// only promised.
///
/// A promise is an operation without a meaning of its own. Its operands are the values that there are, its
/// results those that are needed. There are two kinds. A stand-in takes the place of a value that was
/// replaced by others, for those who still know the old one. The other kind is what a pattern is given when
/// its converter asks for other types than a value has. Where a promise stands tells nothing, and nobody is
/// told of it. ConversionCasts keeps the promises when everything else is done.
class ConversionPromises {
public:
  /// What a promise says besides its operands and results.
  struct Terms {
    /// Whose materialization is to keep it; null when no pattern has had one yet.
    const TypeConverter *converter = nullptr;
    /// What the operands stand for; null for a stand-in.
    Type originalType;

    bool isStandIn() const { return !originalType; }
  };

  ConversionPromises(ChangeLog &log, PYXOContext *context);

  /// Null when the operation is no promise. Copies of promises are promises too.
  const Terms *getTerms(const Operation *op) const;
  bool isPromise(const Operation *op) const { return getTerms(op) != nullptr; }

  /// What stands behind a value by now.
  dosk::SmallVector<Value, 2> getNewest(Value value) const;
  /// The newest values if they have the types that the converter asks for, else a promise of such. Within a
  /// turn, which is named by its start in the log, the same question has the same answer.
  dosk::LogicalResult convert(Value value, const TypeConverter *converter, size_t turn,
                              OpBuilder::InsertPoint place, dosk::SmallVectorImpl<Value> &results);

  /// A value like `old`, made of the new ones: the only one of them if it has the type, else a stand-in.
  Value makeStandIn(Value old, ValueRange values, const TypeConverter *converter,
                    OpBuilder::InsertPoint place);
  /// Makes the promises that are made of a value look to what stands for it now.
  void leadAround(Value old, Value standIn);
  /// Moves promises away from behind what ends a block by now. Whoever asks for its successors, as dominance
  /// does, looks at the last operation.
  void clearEnd(Block *block);
  /// Takes what is needed elsewhere out of an operation that is about to go.
  void moveOut(Operation *op, dosk::function_ref<bool(Operation *)> isGoing);

  /// Promises made since a place in the log, copies among them once they have been found, the last one first.
  void forEach(size_t start, dosk::function_ref<void(Operation *)> callback) const;
  void addCopy(Operation *promise) { add(promise, log.size() - 1, noTurn); }
  /// To be called when the log has been played back.
  void forgetUndone();

private:
  struct Made {
    Operation *promise;
    /// Its place in the log.
    size_t change;
  };

  static constexpr size_t noTurn = ~size_t(0);

  DictionaryAttr getMark(const Terms &terms);
  Operation *make(Location location, ValueRange inputs, TypeRange types, const Terms &terms, size_t turn,
                  OpBuilder::InsertPoint place);
  void add(Operation *promise, size_t change, size_t turn) {
    if (turns.insert(promise, turn).second)
      made.push_back({promise, change});
  }
  Operation *findEqual(ValueRange inputs, TypeRange types, size_t turn) const;

  ChangeLog &log;
  OperationName name;
  /// An attribute of this name marks a promise and says what its terms are, so that a copy has them too.
  /// Patterns may give it others. Without the mark, it is a cast like any other.
  StringAttr markName;
  std::map<std::pair<const void *, const void *>, DictionaryAttr> marks;
  PointerMap<Terms> termsByMark;
  std::vector<Made> made;
  /// All of them, with the turns in which patterns were given them.
  PointerMap<size_t> turns;
};

}  // namespace pyxo::detail
