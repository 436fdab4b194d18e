#pragma once

#include <optional>
#include <set>
#include <string>

#include "pyxo/rewrite/ForwardingListener.h"
#include "pyxo/rewrite/PendingCasts.h"

namespace pyxo::detail {

/// Returns the error of an operation that doesn't pass the checks of its class. The text is empty if the
/// verifier gives no reason. Unset if the operation is valid.
std::optional<std::string> findFault(Operation *op);

/// Calls the materialization functions of type converters, which create real casts.
class Materializer {
public:
  using Values = dosk::SmallVector<Value, 2>;

  Materializer(ChangeLog &log, PendingCasts &pendingCasts, RewriterBase::Listener *listener)
      : log(log), pendingCasts(pendingCasts), listener(listener) {}

  /// Lists the types for a message: "i32, f32", or "nothing".
  static std::string describe(TypeRange types);
  /// Whether the converter can make the results from the inputs. Remembers the types for which it can.
  bool canMake(Operation *cast, ValueRange inputs);
  /// Empty if the converter can't make the results.
  Values make(Operation *cast, const TypeConverter *converter, ValueRange inputs,
              OpBuilder::InsertPoint place) {
    return call(cast, converter, inputs, place, listener);
  }

private:
  Values call(Operation *cast, const TypeConverter *converter, ValueRange inputs,
              OpBuilder::InsertPoint place, RewriterBase::Listener *next);

  ChangeLog &log;
  PendingCasts &pendingCasts;
  RewriterBase::Listener *listener;
  /// The combinations that worked: converter, original type, input types and result types.
  std::set<std::vector<const void *>> possible;
};

}  // namespace pyxo::detail
