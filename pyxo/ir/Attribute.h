#pragma once

#include <concepts>

#include "pyxo/ir/UniquedHandle.h"

namespace pyxo {

/// A constant value. Copied freely; null means absent.
class PYXO_EXPORT Attribute : public detail::UniquedHandle<Attribute> {
public:
  using UniquedHandle::UniquedHandle;
  constexpr Attribute(std::nullptr_t) {}
  constexpr Attribute() = default;
};

using AbstractAttribute = detail::AbstractClass<Attribute>;
using AttributeStorage = detail::UniquedStorage<Attribute>;

namespace detail {
struct AttributeUniquer : HandleUniquer<Attribute> {
  /// Tells a new storage which class it belongs to.
  static void initializeAttributeStorage(AttributeStorage *storage, PYXOContext *context, TypeID typeID) {
    initializeStorage(storage, context, typeID);
  }
};
}  // namespace detail

/// The base of a class of attributes, which is written like one of types; see `TypeBase`.
template <class Concrete, class Storage, template <class> class... Traits>
using AttributeBase =
    detail::StorageUserBase<Concrete, Attribute, Storage, detail::AttributeUniquer, Traits...>;

PYXO_EXPORT dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, Attribute value);

}  // namespace pyxo

// g++ 11 needs the namespace around it: it takes constrained specializations of `std::hash` for the same one.
namespace std {
template <std::derived_from<pyxo::Attribute> T>
struct hash<T> {
  size_t operator()(const T &value) const noexcept {
    return std::hash<const void *>()(value.getAsOpaquePointer());
  }
};
}  // namespace std
