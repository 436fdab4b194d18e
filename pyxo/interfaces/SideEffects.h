#pragma once

#include <variant>

#include "dosk/StringRef.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Value.h"

// What operations say of themselves beyond their results: an effect of some kind, on a resource, perhaps on
// one value.

namespace pyxo {

namespace SideEffects {

/// A kind of effect, such as a read. Each kind is a class with a single object; a family of kinds is a class
/// between this one and theirs, with a `classof` that knows them.
class PYXO_EXPORT Effect {
public:
  /// The base of the kind `Derived`, which belongs to the family `Family`.
  template <class Derived, class Family = Effect>
  class Base : public Family {
  public:
    Base() { this->id = TypeID::get<Derived>(); }
    static bool classof(const Effect *effect) { return effect->getEffectID() == TypeID::get<Derived>(); }
  };

  TypeID getEffectID() const { return id; }
  static bool classof(const Effect *) { return true; }

  /// The one object of a kind.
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

/// What an effect touches. Resources form a tree; those in different branches don't meet.
class PYXO_EXPORT Resource {
public:
  /// The base of the resource `Derived`, which is told apart by its class and has a single object.
  template <class Derived, class Parent = DefaultResource>
  class Base;

  virtual ~Resource();
  virtual dosk::StringRef getName() const = 0;
  /// Null for the root alone.
  virtual Resource *getParent() const = 0;
  /// Whether values can point into it.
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

/// All memory, where nothing more is known.
class PYXO_EXPORT DefaultResource : public Resource::Base<DefaultResource> {
public:
  dosk::StringRef getName() const override;
  Resource *getParent() const override { return nullptr; }
};

/// What an effect applies to, if it is one thing: an operand names its value too.
using EffectTarget = std::variant<std::monostate, OpOperand *, OpResult, BlockArgument, SymbolRefAttr>;

/// One effect of one operation. `EffectT` is the family.
template <class EffectT>
class EffectInstance {
public:
  EffectInstance(EffectT *effect, Resource *resource = DefaultResource::get())
      : effect(effect), resource(resource) {}
  EffectInstance(EffectT *effect, EffectTarget target, Resource *resource = DefaultResource::get())
      : EffectInstance(effect, target, 0, false, resource) {}
  /// `stage` orders the effects of one operation; `onFullRegion` says that all of the target is touched.
  EffectInstance(EffectT *effect, EffectTarget target, int stage, bool onFullRegion,
                 Resource *resource = DefaultResource::get())
      : effect(effect), resource(resource), stage(stage), onFullRegion(onFullRegion) {
    // No value can point into such a resource, and a missing symbol is nothing to point to.
    const SymbolRefAttr *symbol = std::get_if<SymbolRefAttr>(&target);
    if (symbol ? static_cast<bool>(*symbol) : resource->isAddressable())
      this->target = target;
  }

  EffectT *getEffect() const { return effect; }
  Resource *getResource() const { return resource; }
  const EffectTarget &getTarget() const { return target; }
  /// The value that it applies to, or null.
  Value getValue() const {
    if (OpOperand *const *operand = std::get_if<OpOperand *>(&target))
      return (*operand)->get();
    if (const OpResult *result = std::get_if<OpResult>(&target))
      return *result;
    const BlockArgument *argument = std::get_if<BlockArgument>(&target);
    return argument ? Value(*argument) : Value();
  }
  /// More about the effect, for families that need it; may be null.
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

/// The family of effects on memory.
class PYXO_EXPORT Effect : public SideEffects::Effect {
public:
  static bool classof(const SideEffects::Effect *effect);
};

/// A kind of memory effect is named where one is recorded: `MemoryEffects::Read::get()`.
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
