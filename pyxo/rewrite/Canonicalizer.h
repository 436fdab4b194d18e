#pragma once

#include "pyxo/rewrite/GreedyPatternDriver.h"

namespace pyxo {

/// Brings everything nested in an operation into the form that its classes and dialects prefer. Failure means
/// that a limit came first; the IR is valid all the same.
PYXO_EXPORT dosk::LogicalResult canonicalize(Operation *op, GreedyRewriteConfig config = {});

/// The passes "canonicalize" and "inline".
PYXO_EXPORT void registerTransformPasses();

}  // namespace pyxo
