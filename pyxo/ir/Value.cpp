/*
 * Finds a value's location and block through its operation or argument data, and redirects uses.
 */
#include "pyxo/ir/Value.h"

#include "pyxo/ir/Operation.h"

namespace pyxo {

Location Value::getLoc() const {
  if (Operation *op = getDefiningOp())
    return op->getLoc();
  return BlockArgument::castFrom(*this).getLoc();
}

Block *Value::getParentBlock() const {
  if (Operation *op = getDefiningOp())
    return op->getBlock();
  return BlockArgument::castFrom(*this).getOwner();
}

void Value::replaceAllUsesWith(Value other) const {
  // Otherwise `set` would relink each use into this same list, and the loop would never end.
  if (other == *this)
    return;
  while (!use_empty())
    getUses().begin()->set(other);
}

unsigned BlockOperand::getOperandNumber() const {
  // The operands form one array, so the pointer distance is the index.
  return static_cast<unsigned>(this - getOwner()->getBlockOperands().data());
}

}  // namespace pyxo
