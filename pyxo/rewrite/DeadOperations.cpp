#include "pyxo/rewrite/DeadOperations.h"

#include "pyxo/interfaces/MemoryEffectOpInterface.h"
#include "pyxo/interfaces/SideEffects.h"
#include "pyxo/interfaces/SymbolOpInterface.h"
#include "pyxo/ir/Traits.h"

namespace pyxo {

bool isMemoryEffectFree(Operation *op) {
  if (!op->isRegistered())
    return false;
  bool isRecursive = op->hasTrait<OpTrait::HasRecursiveMemoryEffects>();
  if (auto effects = dyn_cast<MemoryEffectOpInterface>(op)) {
    dosk::SmallVector<SideEffects::EffectInstance<MemoryEffects::Effect>, 4> found;
    effects.getEffects(found);
    if (!found.empty())
      return false;
    if (!isRecursive)
      return true;
  } else if (!isRecursive) {
    return false;
  }
  for (Region &region : op->getRegions())
    for (Block &block : region)
      for (Operation &nested : block)
        if (!isMemoryEffectFree(&nested))
          return false;
  return true;
}

bool isOpTriviallyDead(Operation *op) {
  return op->isRegistered() && op->use_empty() && !op->isKnownTerminator() && !isa<SymbolOpInterface>(op) &&
         isMemoryEffectFree(op);
}

}  // namespace pyxo
