#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo {

/// Brings all operations nested in `op` into the form that their classes and dialects prefer. Failure means
/// that a limit was reached; the IR is valid all the same.
PYXO_EXPORT dosk::LogicalResult canonicalize(Operation *op);

/// The passes "canonicalize" and "inline".
PYXO_EXPORT void registerTransformPasses();

}  // namespace pyxo
