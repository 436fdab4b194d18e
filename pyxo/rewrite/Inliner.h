#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo {

/// Replaces each call nested in `op` by a copy of the called function's body. Calls in the copies are not
/// replaced, so a recursive function grows by one copy only.
///
/// A call stays if the body is unknown or would mean something else in place of the call, or if types differ
/// and no dialect converts them. It also stays if the dialect of an operation in the body doesn't allow
/// inlining; unknown dialects never do. All further calls stay after 100,000 copied operations, or ten times
/// as many as `op` contains if that is more.
PYXO_EXPORT void inlineCalls(Operation *op);

}  // namespace pyxo
