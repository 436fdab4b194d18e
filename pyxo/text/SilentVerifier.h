#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo::detail {

/// Whether the operation and everything nested in it is valid. Only then can the forms and hooks of their
/// classes be used. Reports no errors.
bool holdsInvariants(Operation *op);

}  // namespace pyxo::detail
