#pragma once

#include <atomic>

#include "dosk/ArrayRef.h"
#include "dosk/Function.h"
#include "dosk/Hashing.h"
#include "dosk/Result.h"
#include "dosk/StringRef.h"
#include "pyxo/ir/Casting.h"
#include "pyxo/ir/HandleHash.h"
#include "pyxo/ir/InterfaceMap.h"
#include "pyxo/ir/Nesting.h"
#include "pyxo/ir/StorageUniquer.h"

// Attributes and types work in the same way: a handle points to a uniqued storage, and the storage points to
// the record of its class in the context. These templates implement both; Attribute.h and Type.h define the
// final names.

namespace dosk {
class raw_ostream;
}

namespace pyxo {

class Attribute;
class Dialect;
class InFlightDiagnostic;
class PYXOContext;
class Type;

/// Starts a new error each time it is called. May be null; then a failure is returned without a message.
using EmitErrorFn = dosk::function_ref<InFlightDiagnostic()>;

namespace detail {

/// Called for each attribute or type that is directly inside another attribute or type. Not called for null.
using WalkAttributesFn = dosk::function_ref<void(Attribute)>;
using WalkTypesFn = dosk::function_ref<void(Type)>;

template <class Handle>
class UniquedStorage;
template <class Handle>
struct HandleUniquer;

/// The record of a registered attribute or type class in a context.
template <class Handle>
class AbstractClass {
public:
  using HasTraitFn = bool (*)(TypeID trait);
  using WalkFn = void (*)(Handle value, WalkAttributesFn walkAttributes, WalkTypesFn walkTypes);
  using ReplaceFn = Handle (*)(Handle value, dosk::ArrayRef<Attribute> attributes,
                               dosk::ArrayRef<Type> types);

  PYXO_EXPORT AbstractClass(Dialect &dialect, InterfaceMap &&interfaces, HasTraitFn hasTraitFn, WalkFn walk,
                            ReplaceFn replace, TypeID typeID, dosk::StringRef name);

  /// Creates the record of the class `Concrete` from its members.
  template <class Concrete>
  static AbstractClass get(Dialect &dialect) {
    static_assert(std::is_base_of_v<Handle, Concrete>, "'addAttributes' takes attributes, 'addTypes' types");
    static_assert(std::is_same_v<decltype(Concrete::castFrom(Handle())), Concrete>,
                  "the base of a class X is AttributeBase<X, ...> or TypeBase<X, ...>");
    static_assert(std::is_constructible_v<Concrete, const UniquedStorage<Handle> *>,
                  "an attribute or type class needs 'using Base::Base;'");
    static_assert(
        requires(Concrete value, dosk::raw_ostream & stream) { value.print(stream); },
        "a class with a 'print' of its own needs 'using Base::print;' beside it");
    using Storage = typename Concrete::ImplType;
    WalkFn walk = nullptr;
    ReplaceFn replace = nullptr;
    // Only uses functions that the class declares itself. The inherited ones would call this record again,
    // without end.
    if constexpr (std::is_same_v<decltype(&Concrete::walkImmediateSubElements),
                                 void (Concrete::*)(WalkAttributesFn, WalkTypesFn) const>) {
      static_assert(!std::is_same_v<decltype(&Concrete::replaceImmediateSubElements),
                                    decltype(&Handle::replaceImmediateSubElements)>,
                    "a class with 'walkImmediateSubElements' also needs 'replaceImmediateSubElements'");
      walk = [](Handle value, WalkAttributesFn attributes, WalkTypesFn types) {
        Concrete::castFrom(value).walkImmediateSubElements(attributes, types);
      };
      replace = [](Handle value, dosk::ArrayRef<Attribute> attributes, dosk::ArrayRef<Type> types) -> Handle {
        return Concrete::castFrom(value).replaceImmediateSubElements(attributes, types);
      };
    } else if constexpr (requires(const Storage &storage, WalkAttributesFn attributes, WalkTypesFn types) {
                           storage.walk(attributes, types);
                         }) {
      walk = [](Handle value, WalkAttributesFn attributes, WalkTypesFn types) {
        static_cast<const Storage *>(value.getImpl())->walk(attributes, types);
      };
      replace = [](Handle value, dosk::ArrayRef<Attribute> attributes, dosk::ArrayRef<Type> types) -> Handle {
        // Returns null if the storage has a mutable part, which the new attribute or type would lack.
        if constexpr (requires { &Storage::mutate; })
          return Handle();
        else
          return static_cast<const Storage *>(value.getImpl())
              ->template replace<Concrete, HandleUniquer<Handle>>(value.getContext(), attributes, types);
      };
    }
    return AbstractClass(dialect, Concrete::getInterfaceMap(), &Concrete::hasTraitID, walk, replace,
                         Concrete::getTypeID(), Concrete::name);
  }

  /// The record of a class, which must be registered.
  static const AbstractClass &lookup(TypeID typeID, PYXOContext *context) {
    return *lookupMutable(typeID, context);
  }
  /// Returns the record so that interfaces can be attached to it. Null if the class is not registered.
  PYXO_EXPORT static AbstractClass *lookupMutable(TypeID typeID, PYXOContext *context);

  Dialect &getDialect() const { return *dialect; }
  PYXOContext *getContext() const { return context; }
  TypeID getTypeID() const { return typeID; }
  /// The full name, for example "test.compound_attr".
  dosk::StringRef getName() const { return name; }
  bool hasTrait(TypeID trait) const { return hasTraitFn && hasTraitFn(trait); }
  void *getInterface(TypeID interfaceID) const { return interfaces.lookup(interfaceID); }
  InterfaceMap &getInterfaceMap() { return interfaces; }
  /// The only instance of a class without parameters. It is created when the class is registered.
  const UniquedStorage<Handle> *getSingleton() const { return singleton.get(); }
  void makeSingleton() {
    if (!singleton)
      singleton = std::make_unique<UniquedStorage<Handle>>(*this);
  }

  void walkImmediateSubElements(Handle value, WalkAttributesFn walkAttributes, WalkTypesFn walkTypes) const {
    if (walk)
      walk(value, walkAttributes, walkTypes);
  }
  Handle replaceImmediateSubElements(Handle value, dosk::ArrayRef<Attribute> attributes,
                                     dosk::ArrayRef<Type> types) const {
    return replace ? replace(value, attributes, types) : value;
  }

private:
  TypeID typeID;
  PYXOContext *context;
  Dialect *dialect;
  InterfaceMap interfaces;
  HasTraitFn hasTraitFn;
  WalkFn walk;
  ReplaceFn replace;
  dosk::StringRef name;
  std::unique_ptr<UniquedStorage<Handle>> singleton;
};

/// The base of the storage classes of all attributes or all types.
template <class Handle>
class UniquedStorage : public StorageUniquer::BaseStorage {
public:
  UniquedStorage() = default;
  explicit UniquedStorage(const AbstractClass<Handle> &record) : abstractClass(&record) {}

  const AbstractClass<Handle> &getAbstractClass() const { return *abstractClass; }
  void initializeAbstractClass(const AbstractClass<Handle> &record) { abstractClass = &record; }

  /// The nesting depth: 1, plus the depth of the content.
  unsigned getLevels() const { return levels.load(std::memory_order_relaxed); }
  /// Sets the nesting depth of the content.
  void setContentLevels(unsigned contentLevels) {
    levels.store(contentLevels + 1, std::memory_order_relaxed);
  }

private:
  const AbstractClass<Handle> *abstractClass = nullptr;
  /// Atomic, since it may change later: the mutable part of a storage can add nested types.
  std::atomic<unsigned> levels = 1;
};

/// The common functions of attribute and type handles. Equal attributes or types have the same address, so
/// comparing two handles only compares pointers.
template <class Handle>
class UniquedHandle {
public:
  using Storage = UniquedStorage<Handle>;
  using ImplType = Storage;

  constexpr UniquedHandle() = default;
  explicit UniquedHandle(const Storage *impl) : impl(impl) {}

  explicit operator bool() const { return impl != nullptr; }
  friend bool operator==(const UniquedHandle &left, const UniquedHandle &right) {
    return left.impl == right.impl;
  }
  friend bool operator==(const UniquedHandle &value, std::nullptr_t) { return value.impl == nullptr; }
  friend dosk::hash_code hash_value(const UniquedHandle &value) {
    return dosk::hash_value(value.getAsOpaquePointer());
  }

  static bool classof(Handle) { return true; }
  static Handle castFrom(Handle value) { return value; }

  const AbstractClass<Handle> &getAbstractClass() const { return impl->getAbstractClass(); }
  unsigned getLevels() const { return impl ? impl->getLevels() : 0; }
  TypeID getTypeID() const { return getAbstractClass().getTypeID(); }
  Dialect &getDialect() const { return getAbstractClass().getDialect(); }
  PYXOContext *getContext() const { return getAbstractClass().getContext(); }

  template <template <class> class Trait>
  [[gnu::always_inline]] bool hasTrait() const {
    return getAbstractClass().hasTrait(TypeID::get<Trait>());
  }
  /// Whether the class implements the interface, or its dialect has promised that it will.
  template <class Interface>
  bool hasPromiseOrImplementsInterface() const {
    return hasPromiseOrImplementsInterface(Interface::getInterfaceID());
  }
  PYXO_EXPORT bool hasPromiseOrImplementsInterface(TypeID interfaceID) const;

  /// Prints the complete text, without aliases. Also works for null.
  PYXO_EXPORT void print(dosk::raw_ostream &stream) const;
  /// Prints to standard error, for the debugger.
  PYXO_EXPORT void dump() const;

  void walkImmediateSubElements(WalkAttributesFn walkAttributes, WalkTypesFn walkTypes) const {
    getAbstractClass().walkImmediateSubElements(Handle(impl), walkAttributes, walkTypes);
  }
  /// Creates the same attribute or type with other nested attributes and types, which must be in the order of
  /// the walk. Null if a new part has the wrong class, if a number would get another type, or if the storage
  /// has a mutable part. Nothing else is verified.
  Handle replaceImmediateSubElements(dosk::ArrayRef<Attribute> attributes, dosk::ArrayRef<Type> types) const {
    return getAbstractClass().replaceImmediateSubElements(Handle(impl), attributes, types);
  }

  const void *getAsOpaquePointer() const { return impl; }
  static Handle getFromOpaquePointer(const void *pointer) {
    return Handle(static_cast<const Storage *>(pointer));
  }
  const Storage *getImpl() const { return impl; }

protected:
  const Storage *impl = nullptr;
};

/// Reports a fatal error: no loaded dialect has added this class of attributes or types.
[[noreturn]] PYXO_EXPORT void reportUnknownClass(dosk::StringRef name);

/// Finds or creates the storage of an attribute or type in its context.
template <class Handle>
struct HandleUniquer {
  using Root = Handle;
  using RootStorage = UniquedStorage<Handle>;

  template <class Concrete, class... Args>
  static Concrete get(PYXOContext *context, Args &&...arguments) {
    using Storage = typename Concrete::ImplType;
    TypeID typeID = Concrete::getTypeID();
    constexpr bool hasParameters = !std::is_same_v<Storage, RootStorage>;
    static_assert(hasParameters == (sizeof...(arguments) > 0), "'get' takes the parameters of the class");
    const RootStorage *found = nullptr;
    if constexpr (hasParameters)
      found = getUniquer(context).template get<Storage>(
          [&](Storage *storage) { initializeStorage(storage, context, typeID); }, typeID,
          std::forward<Args>(arguments)...);
    else if (const AbstractClass<Handle> *record = AbstractClass<Handle>::lookupMutable(typeID, context))
      found = record->getSingleton();
    if (!found)
      reportUnknownClass(Concrete::name);
    return Concrete(found);
  }

  template <class Storage, class... Args>
  static dosk::LogicalResult mutate(PYXOContext *context, TypeID typeID, Storage *storage,
                                    Args &&...arguments) {
    dosk::LogicalResult result =
        getUniquer(context).mutateImpl(typeID, storage, std::forward<Args>(arguments)...);
    if (storage->getLevels() > deepestNesting)
      noteDeepNesting(context);
    return result;
  }

  /// Prepares the uniquer for a class. This is a part of the registration of the class.
  template <class Concrete>
  static void registerStorage(PYXOContext *context) {
    using Storage = typename Concrete::ImplType;
    TypeID typeID = Concrete::getTypeID();
    if constexpr (std::is_same_v<Storage, RootStorage>)
      AbstractClass<Handle>::lookupMutable(typeID, context)->makeSingleton();
    else
      getUniquer(context).template registerParametricStorageType<Storage>(typeID);
  }

  static void initializeStorage(RootStorage *storage, PYXOContext *context, TypeID typeID) {
    storage->initializeAbstractClass(AbstractClass<Handle>::lookup(typeID, context));
    if (storage->getLevels() > deepestNesting)
      noteDeepNesting(context);
  }

private:
  /// Makes the verifier look for attributes and types that are nested too deeply.
  PYXO_EXPORT static void noteDeepNesting(PYXOContext *context);
  PYXO_EXPORT static StorageUniquer &getUniquer(PYXOContext *context);
};

/// The base of all attribute and type classes. Uniques their instances, and provides the TypeID and the
/// traits of the class. `BaseT` is the plain handle, or a class that derives from it.
///
/// The attributes and types among the parameters of a `ParametricStorage` are found automatically, also in
/// arrays, but not in pairs or in a `std::optional`. If they are not found, or can't simply be replaced by
/// others, the class must declare two functions:
///   `void walkImmediateSubElements(WalkAttributesFn, WalkTypesFn) const`
///   `Concrete replaceImmediateSubElements(ArrayRef<Attribute>, ArrayRef<Type>) const`
template <class Concrete, class BaseT, class StorageT, class Uniquer, template <class> class... Traits>
class StorageUserBase : public BaseT, public Traits<Concrete>... {
public:
  using Base = StorageUserBase<Concrete, BaseT, StorageT, Uniquer, Traits...>;
  using ImplType = StorageT;
  using Root = typename Uniquer::Root;

  constexpr StorageUserBase() = default;
  constexpr StorageUserBase(std::nullptr_t) {}
  explicit StorageUserBase(const typename Uniquer::RootStorage *storage) : BaseT(storage) {}

  static TypeID getTypeID() { return TypeID::get<Concrete>(); }
  static bool classof(Root value) { return value.getTypeID() == getTypeID(); }
  static Concrete castFrom(Root value) { return Concrete(value.getImpl()); }

  static InterfaceMap getInterfaceMap() {
    InterfaceMap map;
    map.insertPotentialInterfaces<Traits<Concrete>...>();
    return map;
  }
  static bool hasTraitID([[maybe_unused]] TypeID trait) { return ((TypeID::get<Traits>() == trait) || ...); }

  template <class... Args>
  static Concrete get(PYXOContext *context, Args &&...arguments) {
    return Uniquer::template get<Concrete>(context, std::forward<Args>(arguments)...);
  }

  /// Verifies the parameters first. Null if they are invalid.
  template <class... Args>
  static Concrete getChecked(EmitErrorFn emitError, PYXOContext *context, Args... arguments) {
    if (failed(Concrete::verifyInvariants(emitError, arguments...)))
      return Concrete();
    return Concrete::get(context, std::move(arguments)...);
  }
  template <class... Args>
  static dosk::LogicalResult verifyInvariants(EmitErrorFn emitError, const Args &...arguments) {
    if (failed(Concrete::verifyInvariantsImpl(emitError, arguments...)))
      return dosk::failure();
    return Concrete::verify(emitError, arguments...);
  }

  // A class can define its own versions of these two functions. `verifyInvariantsImpl` is generated from the
  // definition, and `verify` is handwritten.

  template <class... Args>
  static dosk::LogicalResult verifyInvariantsImpl(EmitErrorFn, const Args &...) {
    return dosk::success();
  }
  template <class... Args>
  static dosk::LogicalResult verify(EmitErrorFn, const Args &...) {
    return dosk::success();
  }

protected:
  const StorageT *getImpl() const { return static_cast<const StorageT *>(this->impl); }

  /// Changes the mutable part of the storage, which doesn't belong to the key.
  template <class... Args>
  dosk::LogicalResult mutate(Args &&...arguments) {
    return Uniquer::mutate(this->getContext(), getTypeID(), const_cast<StorageT *>(getImpl()),
                           std::forward<Args>(arguments)...);
  }
};

}  // namespace detail

template <class From>
struct CastSource<From, std::enable_if_t<std::is_base_of_v<detail::UniquedHandle<Attribute>, From>>> {
  static const Attribute &get(const From &from) { return from; }
};
template <class From>
struct CastSource<From, std::enable_if_t<std::is_base_of_v<detail::UniquedHandle<Type>, From>>> {
  static const Type &get(const From &from) { return from; }
};

}  // namespace pyxo
