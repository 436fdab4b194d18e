/*
 * Turns an effect stated for a whole group into one entry per value, using the group lookup of the
 * description. Entries are appended, so calls for several groups can fill the same list.
 */
#include "pyxo/classes/OperationEffects.h"

#include "pyxo/ir/Operation.h"

namespace pyxo {

void addOperandEffects(Operation *op, const OperationDescription &description, unsigned group,
                       MemoryEffects::Effect *kind, SideEffects::Resource *resource,
                       MemoryEffectList &effects) {
  auto [start, length] = findOperandGroup(op, description, group);
  // An empty optional or variadic group adds no effects.
  for (unsigned i = start; i < start + length; ++i)
    effects.emplace_back(kind, &op->getOpOperand(i), resource);
}

void addResultEffects(Operation *op, const OperationDescription &description, unsigned group,
                      MemoryEffects::Effect *kind, SideEffects::Resource *resource,
                      MemoryEffectList &effects) {
  auto [start, length] = findResultGroup(op, description, group);
  for (unsigned i = start; i < start + length; ++i)
    effects.emplace_back(kind, OpResult(op->getResult(i)), resource);
}

}  // namespace pyxo
