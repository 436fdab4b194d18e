#pragma once

#include <variant>

#include "dosk/StringRef.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Value.h"

// Side effects: an effect has a class, a resource that it applies to, and optionally a value or symbol.

namespace pyxo {

namespace SideEffects {

/// An effect, such as a read. Each effect is a class with a single object. Effects of one family, such as
/// memory effects, have a common base class, whose `classof` accepts all of them.
class PYXO_EXPORT Effect {
public:
  /// The base of the effect `Derived`, which belongs to the family `Family`.
  template <class Derived, class Family = Effect>
  class Base : public Family {
  public:
    Base() { this->id = TypeID::get<Derived>(); }
    static bool classof(const Effect *effect) { return effect->getEffectID() == TypeID::get<Derived>(); }
  };

  TypeID getEffectID() const { return id; }
  static bool classof(const Effect *) { return true; }

  /// The single object of an effect.
  template <class Kind>
  PYXO_EXPORT static Kind *get() {
    static Kind instance;
    return &instance;
  }

protected:
  Effect() = default;

  TypeID id;
};

class DefaultResource;

/// What an effect applies to, such as memory. Resources form a tree; resources in different branches are
/// disjoint.
class PYXO_EXPORT Resource {
public:
  /// The base of the resource `Derived`, which has a single object.
  template <class Derived, class Parent = DefaultResource>
  class Base;

  virtual ~Resource();
  virtual dosk::StringRef getName() const = 0;
  /// Null only for the root.
  virtual Resource *getParent() const = 0;
  /// Whether pointers can point into the resource.
  virtual bool isAddressable() const { return true; }

  TypeID getResourceID() const { return id; }

protected:
  explicit Resource(TypeID id) : id(id) {}

private:
  TypeID id;
};

template <class Derived, class Parent>
class Resource::Base : public Resource {
public:
  PYXO_EXPORT static Derived *get() {
    static Derived instance;
    return &instance;
  }
  Resource *getParent() const override { return Parent::get(); }
  static bool classof(const Resource *resource) {
    return resource->getResourceID() == TypeID::get<Derived>();
  }

protected:
  Base() : Resource(TypeID::get<Derived>()) {}
};

/// All memory. Used if nothing more precise is known.
class PYXO_EXPORT DefaultResource : public Resource::Base<DefaultResource> {
public:
  dosk::StringRef getName() const override;
  Resource *getParent() const override { return nullptr; }
};

/// The value or symbol that an effect applies to, if it is known. An operand stands for its value.
using EffectTarget = std::variant<std::monostate, OpOperand *, OpResult, BlockArgument, SymbolRefAttr>;

/// An effect of an operation. `EffectT` is the family.
template <class EffectT>
class EffectInstance {
public:
  EffectInstance(EffectT *effect, Resource *resource = DefaultResource::get())
      : effect(effect), resource(resource) {}
  EffectInstance(EffectT *effect, EffectTarget target, Resource *resource = DefaultResource::get())
      : EffectInstance(effect, target, 0, false, resource) {}
  /// `stage` orders the effects of one operation. `onFullRegion` says that the whole target is affected.
  EffectInstance(EffectT *effect, EffectTarget target, int stage, bool onFullRegion,
                 Resource *resource = DefaultResource::get())
      : effect(effect), resource(resource), stage(stage), onFullRegion(onFullRegion) {
    // Ignores a null symbol. If the resource isn't addressable, also ignores a value.
    const SymbolRefAttr *symbol = std::get_if<SymbolRefAttr>(&target);
    if (symbol ? static_cast<bool>(*symbol) : resource->isAddressable())
      this->target = target;
  }

  EffectT *getEffect() const { return effect; }
  Resource *getResource() const { return resource; }
  const EffectTarget &getTarget() const { return target; }
  /// The value that the effect applies to. Null if there is none.
  Value getValue() const {
    if (OpOperand *const *operand = std::get_if<OpOperand *>(&target))
      return (*operand)->get();
    if (const OpResult *result = std::get_if<OpResult>(&target))
      return *result;
    const BlockArgument *argument = std::get_if<BlockArgument>(&target);
    return argument ? Value(*argument) : Value();
  }
  /// Additional data, for families of effects that need it. May be null.
  Attribute getParameters() const { return parameters; }
  void setParameters(Attribute newParameters) { parameters = newParameters; }
  int getStage() const { return stage; }
  bool isOnFullRegion() const { return onFullRegion; }

private:
  EffectT *effect;
  Resource *resource;
  EffectTarget target;
  Attribute parameters;
  int stage = 0;
  bool onFullRegion = false;
};

}  // namespace SideEffects

namespace MemoryEffects {

/// The family of memory effects.
class PYXO_EXPORT Effect : public SideEffects::Effect {
public:
  static bool classof(const SideEffects::Effect *effect);
};

/// The base of memory effects. An effect is referred to by its object, as in `MemoryEffects::Read::get()`.
template <class Kind>
class MemoryEffect : public SideEffects::Effect::Base<Kind, Effect> {
public:
  static Kind *get() { return SideEffects::Effect::get<Kind>(); }
};

class PYXO_EXPORT Allocate : public MemoryEffect<Allocate> {};
class PYXO_EXPORT Free : public MemoryEffect<Free> {};
class PYXO_EXPORT Read : public MemoryEffect<Read> {};
class PYXO_EXPORT Write : public MemoryEffect<Write> {};

using EffectInstance = SideEffects::EffectInstance<Effect>;

}  // namespace MemoryEffects

}  // namespace pyxo
