#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo {

/// Whether an operation states that it has no effect on memory. If its effects include those of the nested
/// operations, also checks the nested operations. An operation that states nothing may have any effect.
PYXO_EXPORT bool isMemoryEffectFree(Operation *op);

/// Whether an operation can be removed without consequences: its results have no uses, it is neither a
/// terminator nor a symbol, and it has no effect on memory.
PYXO_EXPORT bool isOpTriviallyDead(Operation *op);

}  // namespace pyxo
