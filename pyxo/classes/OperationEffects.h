#pragma once

#include "pyxo/classes/OperationDescription.h"
#include "pyxo/interfaces/SideEffects.h"

// Memory effects that definitions state for groups of operands or results.

namespace pyxo {

using MemoryEffectList = dosk::SmallVectorImpl<MemoryEffects::EffectInstance>;

/// Adds the effect for each operand of a group.
PYXO_EXPORT void addOperandEffects(Operation *op, const OperationDescription &description, unsigned group,
                                   MemoryEffects::Effect *kind, SideEffects::Resource *resource,
                                   MemoryEffectList &effects);
PYXO_EXPORT void addResultEffects(Operation *op, const OperationDescription &description, unsigned group,
                                  MemoryEffects::Effect *kind, SideEffects::Resource *resource,
                                  MemoryEffectList &effects);

}  // namespace pyxo
