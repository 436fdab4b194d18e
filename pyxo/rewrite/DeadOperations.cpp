#include "pyxo/rewrite/DeadOperations.h"

#include "pyxo/interfaces/MemoryEffectOpInterface.h"
#include "pyxo/interfaces/SideEffects.h"
#include "pyxo/interfaces/SymbolOpInterface.h"
#include "pyxo/ir/Traits.h"

namespace pyxo {

/// Returns `Skip` if the operation has no effect, `Advance` if only nested operations may have effects, and
/// `Interrupt` otherwise.
static WalkResult judgeMemoryEffects(Operation *op) {
  if (!op->isRegistered())
    return WalkResult::Interrupt;
  bool isRecursive = op->hasTrait<OpTrait::HasRecursiveMemoryEffects>();
  auto effects = dyn_cast<MemoryEffectOpInterface>(op);
  if (!effects)
    return isRecursive ? WalkResult::Advance : WalkResult::Interrupt;
  dosk::SmallVector<SideEffects::EffectInstance<MemoryEffects::Effect>, 4> found;
  effects.getEffects(found);
  if (!found.empty())
    return WalkResult::Interrupt;
  return isRecursive ? WalkResult::Advance : WalkResult::Skip;
}

bool isMemoryEffectFree(Operation *op) {
  return op->walkOperations(WalkOrder::PreOrder, judgeMemoryEffects) != WalkResult::Interrupt;
}

bool isOpTriviallyDead(Operation *op) {
  return op->isRegistered() && op->use_empty() && !op->isKnownTerminator() && !isa<SymbolOpInterface>(op) &&
         isMemoryEffectFree(op);
}

}  // namespace pyxo
