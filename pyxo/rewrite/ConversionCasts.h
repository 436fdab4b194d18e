#pragma once

#include <deque>
#include <map>

#include "pyxo/ir/Dominance.h"
#include "pyxo/rewrite/DialectConversion.h"
#include "pyxo/rewrite/Materializer.h"

namespace pyxo::detail {

/// Keeps the pending casts of a conversion when its patterns have done their work.
///
/// Many pending casts cancel each other. What is left of them are casts, one for each list of values and of
/// types that somebody needs. Each is made right behind its values, where all who need it can see it; where
/// there is no such place, it is made in several.
class ConversionCasts {
public:
  ConversionCasts(ChangeLog &log, PendingCasts &pendingCasts, Materializer &materializer,
                  const ConversionConfig &config)
      : log(log), pendingCasts(pendingCasts), materializer(materializer), config(config) {}

  /// Gives an operation what it was promised, and sees whether all that it uses is there. Says what is
  /// missing when it fails.
  dosk::LogicalResult provideOperands(Operation *op);

private:
  using Values = PendingCasts::Values;

  /// What a pending cast comes to.
  struct NeededCast {
    Operation *cast;
    const TypeConverter *converter;
    /// Other values or results of other needs, never of one that only stands for something else.
    Values inputs;
    /// A need that takes a cast of its own has the results of the pending cast.
    Values results;
    /// The one that comes last of all values behind it; null when it comes from nothing.
    Value last;
  };

  NeededCast *find(Value value) {
    Operation *definition = value.getDefiningOp();
    NeededCast *const *need =
        pendingCasts.isPendingCast(definition) ? byPendingCast.find(definition) : nullptr;
    return need ? *need : nullptr;
  }
  void settle(Operation *first);
  void add(Operation *cast);
  void findResults(NeededCast &need);

  /// What the user gets for a value; null when that can't be had, which has been reported.
  Value provide(Value value, OpOperand &use);
  /// The same among what is there.
  Value findMade(Value value, Operation *user);
  Values makeCast(const NeededCast &need, ValueRange inputs, OpBuilder::InsertPoint point);
  /// Where a cast is made, for a user that there may be no one place for all; unset when its values are gone.
  OpBuilder::InsertPoint getPlace(const NeededCast &need, Operation *user);

  ChangeLog &log;
  PendingCasts &pendingCasts;
  Materializer &materializer;
  const ConversionConfig &config;

  std::deque<NeededCast> needs;
  PointerMap<NeededCast *> byPendingCast;
  /// Those that take a cast of their own, by their kind, inputs and types.
  std::map<std::vector<const void *>, NeededCast *> byKey;
  /// Their casts, by the block that each is in.
  std::map<std::pair<const NeededCast *, Block *>, Values> casts;
  Dominance dominance;
  /// What came behind an operation, or first in a block, before there were casts.
  PointerMap<Operation *> nextBehind;
};

}  // namespace pyxo::detail
