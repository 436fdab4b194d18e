#pragma once

#include "pyxo/classes/OperationDescription.h"
#include "pyxo/interfaces/SideEffects.h"

// The effects that definitions state of groups of values.

namespace pyxo {

using MemoryEffectList = dosk::SmallVectorImpl<MemoryEffects::EffectInstance>;

/// One effect on each operand of a group.
PYXO_EXPORT void addOperandEffects(Operation *op, const OperationDescription &description, unsigned group,
                                   MemoryEffects::Effect *kind, SideEffects::Resource *resource,
                                   MemoryEffectList &effects);
PYXO_EXPORT void addResultEffects(Operation *op, const OperationDescription &description, unsigned group,
                                  MemoryEffects::Effect *kind, SideEffects::Resource *resource,
                                  MemoryEffectList &effects);

}  // namespace pyxo
