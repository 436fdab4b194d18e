#pragma once

#include <set>

#include "pyxo/rewrite/PendingCasts.h"

namespace pyxo::detail {

/// Whether an operation passes the checks of its class.
bool isValid(Operation *op);

/// Makes the results of pending casts by the functions of their converters.
class Materializer {
public:
  using Values = dosk::SmallVector<Value, 2>;

  Materializer(ChangeLog &log, PendingCasts &pendingCasts, OpBuilder::Listener *listener)
      : log(log), pendingCasts(pendingCasts), listener(listener) {}

  /// "i32, f32", or "nothing".
  static std::string describe(TypeRange types);
  /// Whether the converter can make the results out of the inputs. Tries each combination of types once.
  bool canMake(Operation *cast, ValueRange inputs);
  /// Empty if the converter can't make the results.
  Values make(Operation *cast, const TypeConverter *converter, ValueRange inputs,
              OpBuilder::InsertPoint place) {
    return call(cast, converter, inputs, place, listener);
  }

private:
  Values call(Operation *cast, const TypeConverter *converter, ValueRange inputs,
              OpBuilder::InsertPoint place, OpBuilder::Listener *next);

  ChangeLog &log;
  PendingCasts &pendingCasts;
  OpBuilder::Listener *listener;
  /// Converters with the types that they can make of others, and what these stood for.
  std::set<std::vector<const void *>> possible;
};

}  // namespace pyxo::detail
