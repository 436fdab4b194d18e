#pragma once

#include <map>

#include "pyxo/ir/Dominance.h"
#include "pyxo/rewrite/DialectConversion.h"
#include "pyxo/rewrite/Materializer.h"

namespace pyxo::detail {

/// Makes real casts of the pending casts that are still needed when all patterns have been applied.
///
/// A cast back to the original types becomes the original values, and equal casts become one.
class ConversionCasts {
public:
  ConversionCasts(ChangeLog &log, PendingCasts &pendingCasts, Materializer &materializer,
                  const ConversionConfig &config)
      : log(log), pendingCasts(pendingCasts), materializer(materializer), config(config) {}

  /// Replaces the pending casts among the operands, and checks that each operand is defined before it is
  /// used. Reports what is missing.
  dosk::LogicalResult provideOperands(Operation *op);

private:
  using Values = PendingCasts::Values;

  /// The values in place of a pending cast, for an operand that needs them; null after an error.
  const Values *makeCast(Operation *cast, OpOperand &use);
  Values makeCast(Operation *cast, ValueRange inputs, Operation *next);
  /// The operation behind a pending cast and all other casts that stand there. Real casts come before it, in
  /// the order in which operations need them.
  Operation *findNext(Operation *cast) const;
  bool isDefined(Value value, Operation *user) {
    return !log.isGone(value) && dominance.isDefined(value, user);
  }

  ChangeLog &log;
  PendingCasts &pendingCasts;
  Materializer &materializer;
  const ConversionConfig &config;
  /// The values in place of each pending cast.
  PointerMap<Values> results;
  /// The results of real casts, by their place, kind, inputs and types.
  std::map<std::vector<const void *>, Values> made;
  /// What `findNext` has found, for pending and for real casts.
  PointerMap<Operation *> nextBehind;
  Dominance dominance;
};

}  // namespace pyxo::detail
