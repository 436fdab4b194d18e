#pragma once

#include "pyxo/interfaces/MemorySlot.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Operation.h"

// Helpers for operations whose results point to the same memory as their first operand.

namespace test {

/// If `use` is the first operand, adds each result to `aliases`, because it points to the same memory.
void appendSlotAliases(pyxo::Operation *op, pyxo::OpOperand &use,
                       dosk::SmallVectorImpl<pyxo::MemorySlot> &aliases);
/// Adds all uses of the results to `newBlockingUses`: the operation can only be removed together with them.
bool blockOnResults(pyxo::Operation *op, dosk::SmallVectorImpl<pyxo::OpOperand *> &newBlockingUses);

pyxo::Value castTo(pyxo::Operation *op, pyxo::Type type, pyxo::ValueRange values, pyxo::OpBuilder &builder);
inline pyxo::Value castIfNeeded(pyxo::Operation *op, pyxo::Type type, pyxo::Value value,
                                pyxo::OpBuilder &builder) {
  return value.getType() == type ? value : castTo(op, type, value, builder);
}

}  // namespace test
