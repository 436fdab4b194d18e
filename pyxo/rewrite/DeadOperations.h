#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo {

/// Whether an operation states that it, with all that is nested in it where that counts, has no effect on
/// memory. One that says nothing may do anything.
PYXO_EXPORT bool isMemoryEffectFree(Operation *op);

/// Whether an operation can be removed without anybody noticing: nobody uses its results, it is neither a
/// terminator nor a symbol, and it has no effect.
PYXO_EXPORT bool isOpTriviallyDead(Operation *op);

}  // namespace pyxo
