#pragma once

#include "pyxo/ir/Operation.h"

namespace pyxo {

/// Replaces memory slots by values. A slot can be promoted if all operations that use it support this and are
/// in the block of the allocation. Loads are then replaced by the last stored value, or by the default value
/// of the slot. Returns the number of promoted slots.
PYXO_EXPORT size_t promoteMemorySlots(Operation *root);

}  // namespace pyxo
