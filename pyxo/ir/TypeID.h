#pragma once

#include <compare>
#include <cstdint>
#include <functional>
#include <typeindex>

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
  /// The identity of a trait, which is a template over the class that carries it. Functions that only a trait
  /// tells apart, as this one, are always inlined: the linker takes those for traits of the same name for
  /// one.
  template <template <class> class Trait>
  [[gnu::always_inline]] static TypeID get() {
    return get<Trait<void>>();
  }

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

/// An explicit identity is the address of one of these. Tables are keyed by those addresses, and tell apart
/// what lies in different words.
struct alignas(8) TypeIDStorage {
  char unused = 0;
};

/// Identities of classes that have no storage of their own. The compiler's type information finds them by
/// their qualified names, in all libraries, and tells classes apart that only their own file can name.
struct PYXO_EXPORT FallbackTypeIDResolver {
  static TypeID registerImplicitTypeID(std::type_index type);
};
/// Has type information even where the class itself is only declared.
template <class T>
struct Identified {};

/// Resolves lazily, once a process. Classes with an explicit identity specialize this.
template <class T>
struct TypeIDResolver {
  static TypeID resolve() {
    static const TypeID id = FallbackTypeIDResolver::registerImplicitTypeID(typeid(Identified<T>));
    return id;
  }
};

}  // namespace detail

template <class T>
TypeID TypeID::get() {
  return detail::TypeIDResolver<std::remove_cv_t<T>>::resolve();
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
