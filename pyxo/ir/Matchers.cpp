/*
 * Reads a constant by folding its operation without operand constants; a failed fold or several
 * results give null.
 */
#include "pyxo/ir/Matchers.h"

namespace pyxo {

Attribute getConstantValue(Value value) {
  Operation *op = value.getDefiningOp();
  if (!op || !op->getName().getFacts().isConstantLike || op->getNumResults() != 1)
    return Attribute();
  dosk::SmallVector<OpFoldResult, 1> folded;
  if (failed(op->fold({}, folded)) || folded.size() != 1)
    return Attribute();
  return folded.front().getAttribute();
}

}  // namespace pyxo
