#pragma once

#include "dialect/Export.h"
#include "pyxo/interfaces/SideEffects.h"

namespace pyxo::TestEffects {

/// A family of effects of the dialect's own: they are no effects on memory.
class TEST_EXPORT Effect : public SideEffects::Effect {
public:
  static bool classof(const SideEffects::Effect *effect);
};

/// The only kind of the family.
class TEST_EXPORT Concrete : public SideEffects::Effect::Base<Concrete, Effect> {};

inline bool Effect::classof(const SideEffects::Effect *effect) { return Concrete::classof(effect); }

}  // namespace pyxo::TestEffects
