#pragma once

#include "pyxo/interfaces/SideEffects.h"
#include "test-dialect/Export.h"

namespace pyxo::TestEffects {

/// The dialect's own kind of side effects, in addition to memory effects.
class TEST_EXPORT Effect : public SideEffects::Effect {
public:
  static bool classof(const SideEffects::Effect *effect);
};

/// The only effect of this kind.
class TEST_EXPORT Concrete : public SideEffects::Effect::Base<Concrete, Effect> {};

inline bool Effect::classof(const SideEffects::Effect *effect) { return Concrete::classof(effect); }

}  // namespace pyxo::TestEffects

namespace test {

/// Adds an effect that carries the affine map in "effect_parameter", if the operation has that attribute.
TEST_EXPORT void testSideEffectOpGetEffect(
    pyxo::Operation *op,
    dosk::SmallVectorImpl<pyxo::SideEffects::EffectInstance<pyxo::TestEffects::Effect>> &effects);

// The resources that memory effects of the dialect can apply to.

class TEST_EXPORT TestResource : public pyxo::SideEffects::Resource::Base<TestResource> {
public:
  dosk::StringRef getName() const override { return "<Test>"; }
};

/// A resource that no pointer can point into.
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
