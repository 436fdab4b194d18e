#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo::detail {

/// Whether the operation and everything nested in it is valid, so that the forms and hooks of their classes
/// can be used. Reports no errors.
bool holdsInvariants(Operation *op);

}  // namespace pyxo::detail
