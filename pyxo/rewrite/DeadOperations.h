#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo {

/// Whether an operation states that it has no effect on memory. If its effects include those of the nested
/// operations, also checks the nested operations. False if the operation doesn't state its effects.
PYXO_EXPORT bool isMemoryEffectFree(Operation *op);

/// Whether an operation can be removed without consequences: its results have no uses, it is neither a
/// terminator nor a symbol, and it has no effect on memory.
PYXO_EXPORT bool isOpTriviallyDead(Operation *op);

}  // namespace pyxo
