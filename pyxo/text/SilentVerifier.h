#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo::detail {

/// Whether the operation and all that it holds keep what their classes promise, so that their own forms and
/// naming hooks can be used. Says nothing to anybody.
bool holdsInvariants(Operation *op);

}  // namespace pyxo::detail
