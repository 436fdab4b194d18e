#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo {

/// Puts copies of the bodies of the called functions in the place of the calls nested in an operation. Each
/// is inlined once: a function that calls itself grows by one copy. A call that can't be inlined is left
/// exactly as it was: the callee is unknown or has no body, a dialect objects, or types differ and nobody
/// converts them. So are all once the copies come to ten times what was there, or to a hundred thousand
/// operations.
PYXO_EXPORT void inlineCalls(Operation *op);

}  // namespace pyxo
