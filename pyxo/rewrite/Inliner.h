#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo {

/// Replaces each call nested in `op` by a copy of the called function's body. Calls in the copies are not
/// replaced, so a recursive function grows by one copy only. A call doesn't change if the callee is unknown
/// or has no body, if a dialect forbids inlining, or if types differ and no dialect converts them. No more
/// calls are replaced after 100,000 copied operations, or ten times as many as `op` contains if that is more.
PYXO_EXPORT void inlineCalls(Operation *op);

}  // namespace pyxo
