#pragma once

#include "pyxo/interfaces/SideEffects.h"
#include "test-dialect/Export.h"

namespace pyxo::TestEffects {

/// The dialect's own family of effects, beside those on memory.
class TEST_EXPORT Effect : public SideEffects::Effect {
public:
  static bool classof(const SideEffects::Effect *effect);
};

/// Its only kind.
class TEST_EXPORT Concrete : public SideEffects::Effect::Base<Concrete, Effect> {};

inline bool Effect::classof(const SideEffects::Effect *effect) { return Concrete::classof(effect); }

}  // namespace pyxo::TestEffects

namespace test {

/// The effect of an operation with an affine map as "effect_parameter": one that carries the map.
TEST_EXPORT void testSideEffectOpGetEffect(
    pyxo::Operation *op,
    dosk::SmallVectorImpl<pyxo::SideEffects::EffectInstance<pyxo::TestEffects::Effect>> &effects);

// What memory effects of the dialect touch, beside the default resource.

class TEST_EXPORT TestResource : public pyxo::SideEffects::Resource::Base<TestResource> {
public:
  dosk::StringRef getName() const override { return "<Test>"; }
};

/// A resource that no value can point into.
template <class Derived, class Parent = pyxo::SideEffects::DefaultResource>
class NonAddressableResource : public pyxo::SideEffects::Resource::Base<Derived, Parent> {
public:
  dosk::StringRef getName() const override { return Derived::name; }
  bool isAddressable() const override { return false; }
};

class TEST_EXPORT TestNonAddressableResource : public NonAddressableResource<TestNonAddressableResource> {
public:
  static constexpr dosk::StringRef name = "<TestNonAddressable>";
};
class TEST_EXPORT TestNonAddressableSubResourceA
    : public NonAddressableResource<TestNonAddressableSubResourceA> {
public:
  static constexpr dosk::StringRef name = "TestNonAddressableSubResourceA";
};
class TEST_EXPORT TestNonAddressableResourceA
    : public NonAddressableResource<TestNonAddressableResourceA, TestNonAddressableSubResourceA> {
public:
  static constexpr dosk::StringRef name = "<TestNonAddressableA>";
};
class TEST_EXPORT TestNonAddressableSubResourceB
    : public NonAddressableResource<TestNonAddressableSubResourceB> {
public:
  static constexpr dosk::StringRef name = "TestNonAddressableSubResourceB";
};
class TEST_EXPORT TestNonAddressableResourceB
    : public NonAddressableResource<TestNonAddressableResourceB, TestNonAddressableSubResourceB> {
public:
  static constexpr dosk::StringRef name = "<TestNonAddressableB>";
};

}  // namespace test
