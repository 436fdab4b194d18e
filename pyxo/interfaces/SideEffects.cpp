/*
 * Defines the out-of-line members of resources and the test for the family of memory effects.
 */
#include "pyxo/interfaces/SideEffects.h"

namespace pyxo {

SideEffects::Resource::~Resource() = default;

dosk::StringRef SideEffects::DefaultResource::getName() const { return "<Default>"; }

// A new memory effect must be listed here, or it isn't recognized as one.
bool MemoryEffects::Effect::classof(const SideEffects::Effect *effect) {
  return Allocate::classof(effect) || Free::classof(effect) || Read::classof(effect) ||
         Write::classof(effect);
}

}  // namespace pyxo
