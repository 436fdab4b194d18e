#include "pyxo/dialects/memref/MemRefDialect.h"

#include "pyxo/dialects/memref/MemRefOps.h"
#include "pyxo/dialects/memref/Operations.h"
#include "pyxo/interfaces/DialectInlinerInterface.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::memref::MemRefDialect)

namespace pyxo::memref {

MemRefDialect::MemRefDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<MemRefDialect>()) {
  registerOperations(this);
  addInterfaces<UnrestrictedInlinerInterface>();
}

// Loads and stores of a memory slot can be replaced by plain values if they access the whole slot, with its
// type.

using Uses = dosk::SmallPtrSetImpl<OpOperand *>;

bool LoadOp::canUsesBeRemoved(const MemorySlot &slot, const Uses &, dosk::SmallVectorImpl<OpOperand *> &,
                              const DataLayout &) {
  return getValue().getType() == slot.elementType;
}

DeletionKind LoadOp::removeBlockingUses(const MemorySlot &, const Uses &, OpBuilder &,
                                        Value reachingDefinition) {
  if (Value value = getValue())
    value.replaceAllUsesWith(reachingDefinition);
  return DeletionKind::Delete;
}

bool StoreOp::canUsesBeRemoved(const MemorySlot &slot, const Uses &uses, dosk::SmallVectorImpl<OpOperand *> &,
                               const DataLayout &) {
  // If the pointer itself is stored, other operations may access the slot through it.
  return uses.size() == 1 && getValue().getType() == slot.elementType;
}

}  // namespace pyxo::memref
