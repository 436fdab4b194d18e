#pragma once

#include <map>

#include "pyxo/ir/Dominance.h"
#include "pyxo/rewrite/DialectConversion.h"
#include "pyxo/rewrite/Materializer.h"

namespace pyxo::detail {

/// After all patterns, replaces the pending casts that still have users by real casts. Equal casts become
/// one, and casts back to the original types are replaced by the original values.
class ConversionCasts {
public:
  ConversionCasts(ChangeLog &log, PendingCasts &pendingCasts, Materializer &materializer,
                  const ConversionConfig &config)
      : log(log), pendingCasts(pendingCasts), materializer(materializer), config(config) {}

  /// Replaces the pending casts among the operands. Fails if an operand is not defined before its use.
  dosk::LogicalResult provideOperands(Operation *op);

private:
  using Values = PendingCasts::Values;

  /// The values that replace a pending cast; null after an error. `use` is the operand that needs them.
  const Values *getReplacements(Operation *cast, OpOperand &use);
  Values makeCast(Operation *cast, ValueRange inputs, Operation *next);
  /// Equal casts at the same place become one, except for casts without inputs.
  const Values &makeCastOnce(Operation *cast, ValueRange inputs);
  /// The first operation behind a pending cast that is no cast of this conversion. Real casts are inserted
  /// before it.
  Operation *findNext(Operation *cast);
  bool isDefined(Value value, Operation *user) {
    return !log.isGone(value) && dominance.isDefined(value, user);
  }

  ChangeLog &log;
  PendingCasts &pendingCasts;
  Materializer &materializer;
  const ConversionConfig &config;
  /// The values that replace each pending cast.
  PointerMap<Values> results;
  /// The results of real casts, by place, kind, inputs and types.
  std::map<std::vector<const void *>, Values> made;
  /// The results of `findNext`, for pending and real casts.
  PointerMap<Operation *> nextBehind;
  Dominance dominance;
};

}  // namespace pyxo::detail
