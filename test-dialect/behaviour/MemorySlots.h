#pragma once

#include "pyxo/interfaces/MemorySlot.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Operation.h"

// What operations share that give a piece of memory another name: their results, for their first operand.

namespace test {

/// A slot for each result, where the use is that of the memory behind them.
void appendSlotAliases(pyxo::Operation *op, pyxo::OpOperand &use,
                       dosk::SmallVectorImpl<pyxo::MemorySlot> &aliases);
/// Such an operation can go as soon as all uses of its results can.
bool blockOnResults(pyxo::Operation *op, dosk::SmallVectorImpl<pyxo::OpOperand *> &newBlockingUses);

pyxo::Value castTo(pyxo::Operation *op, pyxo::Type type, pyxo::ValueRange values, pyxo::OpBuilder &builder);
inline pyxo::Value castIfNeeded(pyxo::Operation *op, pyxo::Type type, pyxo::Value value,
                                pyxo::OpBuilder &builder) {
  return value.getType() == type ? value : castTo(op, type, value, builder);
}

}  // namespace test
