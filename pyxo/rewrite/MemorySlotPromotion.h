#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo {

/// Does without memory where everybody who knows a slot of it agrees and stands in the block of the
/// allocation: loads take what was stored last, or the slot's default. Gives the number of slots that are
/// gone.
PYXO_EXPORT size_t promoteMemorySlots(Operation *root);

}  // namespace pyxo
