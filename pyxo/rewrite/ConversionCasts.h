#pragma once

#include <map>

#include "pyxo/ir/Dominance.h"
#include "pyxo/rewrite/DialectConversion.h"
#include "pyxo/rewrite/Materializer.h"

namespace pyxo::detail {

/// After all patterns have run, replaces the pending casts that still have users by real casts. Equal casts
/// become one, and no cast is made if `PendingCasts::findOriginals` finds values that can be used instead.
class ConversionCasts {
public:
  ConversionCasts(ChangeLog &log, PendingCasts &pendingCasts, Materializer &materializer,
                  const ConversionConfig &config)
      : log(log), pendingCasts(pendingCasts), materializer(materializer), config(config) {}

  /// Replaces the operands that pending casts define. Fails if an operand is not defined before its use.
  dosk::LogicalResult provideOperands(Operation *op);

private:
  using Values = PendingCasts::Values;

  /// The values that replace a pending cast; null after an error. `use` is the operand that needs them.
  const Values *getReplacements(Operation *cast, OpOperand &use);
  /// Patterns may have moved an operation before a pending cast that it uses. Such an operation gets a copy
  /// of the cast, directly before it. Also copies the casts that define the inputs of the copy, if necessary.
  void copyCastsBeforeUser(OpOperand &use);
  Values makeCast(Operation *cast, ValueRange inputs, Operation *next);
  /// Like `makeCast`, but reuses an equal cast at the same place, unless the cast has no inputs.
  const Values &makeCastOnce(Operation *cast, ValueRange inputs);
  /// Returns the first operation after `cast` that isn't a cast made by this conversion. Real casts are
  /// inserted before this operation.
  Operation *findNext(Operation *cast);
  bool isDefined(Value value, Operation *user) {
    return !log.isGone(value) && dominance.isDefined(value, user);
  }

  ChangeLog &log;
  PendingCasts &pendingCasts;
  Materializer &materializer;
  const ConversionConfig &config;
  /// Maps each pending cast to the values that replace it.
  PointerMap<Values> results;
  /// Maps the place, kind, inputs and types of each real cast to its results.
  std::map<std::vector<const void *>, Values> made;
  /// The results of `findNext`, for pending and real casts.
  PointerMap<Operation *> nextBehind;
  Dominance dominance;
};

}  // namespace pyxo::detail
