#pragma once

#include <compare>
#include <cstdint>
#include <typeindex>

#include "dosk/Hashing.h"
#include "dosk/StringRef.h"
#include "dosk/TypeName.h"
#include "pyxo/Export.h"
#include "pyxo/ir/HandleHash.h"

namespace pyxo {

/// Identifies a C++ class at run time. Tests for classes, interfaces and traits compare TypeIDs, never names.
/// A class has the same TypeID in all libraries of a process.
class TypeID {
public:
  constexpr TypeID() = default;

  template <class T>
  static TypeID get();
  /// The TypeID of a trait, which is a class template. Must be inlined, like all functions whose template
  /// argument is a trait. If two files have different traits of the same name in anonymous namespaces, g++
  /// gives both functions the same symbol, and the linker would keep only one.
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

/// The address of such an object is a TypeID. Aligned to 8 bytes, since hash tables ignore the lowest three
/// bits of these addresses.
struct alignas(8) TypeIDStorage {
  char unused = 0;
};

/// Creates the TypeIDs of classes without an explicit one. Uses the compiler's type information. It
/// identifies a class by its qualified name in all libraries, but distinguishes classes that are local to
/// different files.
struct PYXO_EXPORT FallbackTypeIDResolver {
  static TypeID registerImplicitTypeID(std::type_index type);
};
/// Used in `typeid` in place of `T`, because `typeid(T)` requires the definition of `T`.
template <class T>
struct Identified {};

/// Finds the TypeID once per process. Specialized for classes with an explicit TypeID.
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

/// Gives CLASS a TypeID that is already fixed when the program starts. Must be used at global scope, after
/// the declaration of CLASS and before the first use of its TypeID. One source file must contain the matching
/// PYXO_DEFINE_EXPLICIT_TYPE_ID.
#define PYXO_DECLARE_EXPLICIT_TYPE_ID(CLASS)                                               \
  template <>                                                                              \
  struct PYXO_EXPORT pyxo::detail::TypeIDResolver<CLASS> {                                 \
    static pyxo::TypeID resolve() { return pyxo::TypeID::getFromOpaquePointer(&storage); } \
    static const pyxo::detail::TypeIDStorage storage;                                      \
  };

#define PYXO_DEFINE_EXPLICIT_TYPE_ID(CLASS) \
  constinit const pyxo::detail::TypeIDStorage pyxo::detail::TypeIDResolver<CLASS>::storage{};
