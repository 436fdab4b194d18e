#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo {

/// Folds all operations nested in `op`, and applies the canonicalization patterns of their classes and
/// dialects. Fails if a limit was reached; the IR is valid in any case.
PYXO_EXPORT dosk::LogicalResult canonicalize(Operation *op);

/// Registers the passes "canonicalize" and "inline".
PYXO_EXPORT void registerTransformPasses();

}  // namespace pyxo
