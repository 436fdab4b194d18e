#pragma once

#include <compare>
#include <cstdint>
#include <functional>

#include "dosk/Hashing.h"
#include "dosk/StringRef.h"
#include "dosk/TypeName.h"
#include "pyxo/Export.h"

namespace pyxo {

/// The identity of a C++ class at run time: class tests, interface maps and trait queries compare these and
/// never names. Two libraries of one process that name the same class get the same identity.
class TypeID {
public:
  constexpr TypeID() = default;

  template <class T>
  static TypeID get();
  /// The identity of a trait, which is a template over the class that carries it.
  template <template <class> class Trait>
  static TypeID get();

  constexpr explicit operator bool() const { return storage != nullptr; }
  friend constexpr bool operator==(TypeID, TypeID) = default;
  friend bool operator<(TypeID left, TypeID right) {
    return std::less<const void *>()(left.storage, right.storage);
  }

  constexpr const void *getAsOpaquePointer() const { return storage; }
  static constexpr TypeID getFromOpaquePointer(const void *storage) { return TypeID(storage); }

private:
  constexpr explicit TypeID(const void *storage) : storage(storage) {}

  const void *storage = nullptr;
};

inline dosk::hash_code hash_value(TypeID id) { return dosk::hash_value(id.getAsOpaquePointer()); }

namespace detail {

/// An explicit identity is the address of one of these.
struct TypeIDStorage {
  char unused = 0;
};

/// Identities found by qualified class name, for classes that have no storage of their own.
struct PYXO_EXPORT FallbackTypeIDResolver {
  static TypeID registerImplicitTypeID(dosk::StringRef name);
};

template <template <class> class Trait>
constexpr dosk::StringRef getTraitName() {
  return __PRETTY_FUNCTION__;
}

/// Resolves lazily, once a process. Classes with an explicit identity specialize this.
template <class T>
struct TypeIDResolver {
  static TypeID resolve() {
    if constexpr (dosk::isInAnonymousNamespace<T>()) {
      static const TypeIDStorage own;
      return TypeID::getFromOpaquePointer(&own);
    } else {
      static const TypeID id = FallbackTypeIDResolver::registerImplicitTypeID(dosk::getTypeName<T>());
      return id;
    }
  }
};

template <template <class> class Trait>
struct TraitIDResolver {
  static TypeID resolve() {
    static const TypeID id = FallbackTypeIDResolver::registerImplicitTypeID(getTraitName<Trait>());
    return id;
  }
};

}  // namespace detail

template <class T>
TypeID TypeID::get() {
  return detail::TypeIDResolver<std::remove_cv_t<T>>::resolve();
}

template <template <class> class Trait>
TypeID TypeID::get() {
  return detail::TraitIDResolver<Trait>::resolve();
}

}  // namespace pyxo

template <>
struct std::hash<pyxo::TypeID> {
  size_t operator()(pyxo::TypeID id) const noexcept {
    return std::hash<const void *>()(id.getAsOpaquePointer());
  }
};

/// Gives CLASS an identity that is fixed before any code runs. Stands at global scope after the declaration
/// of CLASS, before anything asks for its identity; the matching PYXO_DEFINE_EXPLICIT_TYPE_ID in one source.
#define PYXO_DECLARE_EXPLICIT_TYPE_ID(CLASS)                                               \
  template <>                                                                              \
  struct PYXO_EXPORT pyxo::detail::TypeIDResolver<CLASS> {                                 \
    static pyxo::TypeID resolve() { return pyxo::TypeID::getFromOpaquePointer(&storage); } \
    static const pyxo::detail::TypeIDStorage storage;                                      \
  };

#define PYXO_DEFINE_EXPLICIT_TYPE_ID(CLASS) \
  constinit const pyxo::detail::TypeIDStorage pyxo::detail::TypeIDResolver<CLASS>::storage{};
