#pragma once

#include "pyxo/ir/UniquedHandle.h"

namespace pyxo {

/// A constant, such as a number, a string or a list. A handle that is cheap to copy; null means absent.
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
  /// Sets the context and the class of a new storage.
  static void initializeAttributeStorage(AttributeStorage *storage, PYXOContext *context, TypeID typeID) {
    initializeStorage(storage, context, typeID);
  }
};
}  // namespace detail

/// The base of attribute classes. It is used like `TypeBase`; see the example there.
template <class Concrete, class Storage, template <class> class... Traits>
using AttributeBase =
    detail::StorageUserBase<Concrete, Attribute, Storage, detail::AttributeUniquer, Traits...>;

PYXO_EXPORT dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, Attribute value);

}  // namespace pyxo
