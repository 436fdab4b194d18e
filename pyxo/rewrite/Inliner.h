#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo {

/// Puts a copy of the called function's body in the place of the call. A call that can't be inlined is left
/// exactly as it was: the callee is unknown or has no body, a dialect objects, or types differ and nobody
/// converts them.
PYXO_EXPORT dosk::LogicalResult inlineCall(Operation *call);

/// Inlines the calls nested in an operation, each once: a function that calls itself grows by one copy. Calls
/// are left alone once the copies come to ten times what was there, or to a hundred thousand operations.
PYXO_EXPORT void inlineCalls(Operation *op);

}  // namespace pyxo
