#pragma once

#include "pyxo/ir/InterfaceMap.h"
#include "pyxo/ir/TypeID.h"

namespace pyxo::detail {

/// The handle of an interface: a value and the method table of its class. Null when the class has none.
///
/// `ValueT` is `Attribute`, `Type` or `OpState`; `Traits` holds the table `Concept` and the templates that fill
/// one for a class. `Concrete::getInterfaceFor(value)` finds the table.
template <class Concrete, class ValueT, class Traits>
class InterfaceHandle : public ValueT {
public:
  using Base = InterfaceHandle;
  using Concept = typename Traits::Concept;
  template <class T>
  using Model = typename Traits::template Model<T>;
  template <class T>
  using FallbackModel = typename Traits::template FallbackModel<T>;

  InterfaceHandle() = default;
  InterfaceHandle(std::nullptr_t) {}
  InterfaceHandle(ValueT value) : InterfaceHandle(value, value ? Concrete::getInterfaceFor(value) : nullptr) {}

  static TypeID getInterfaceID() { return TypeID::get<Concrete>(); }

protected:
  InterfaceHandle(ValueT value, const Concept *methods) : ValueT(methods ? value : ValueT()), methods(methods) {}

  const Concept *getMethods() const { return methods; }

private:
  const Concept *methods = nullptr;
};

/// The part that attribute and type interfaces share: the table stands in the record of the class.
template <class Concrete, class ValueT, class Traits>
class UniquedValueInterface : public InterfaceHandle<Concrete, ValueT, Traits> {
public:
  using InterfaceBase = UniquedValueInterface;
  using typename InterfaceHandle<Concrete, ValueT, Traits>::Concept;
  using InterfaceHandle<Concrete, ValueT, Traits>::InterfaceHandle;

  static bool classof(ValueT value) { return getInterfaceFor(value) != nullptr; }
  static Concrete castFrom(ValueT value) { return Concrete(value); }
  static Concrete dynCastFrom(ValueT value) { return Concrete(value); }

  static const Concept *getInterfaceFor(ValueT value) {
    return static_cast<const Concept *>(value.getAbstractClass().getInterface(Concrete::getInterfaceID()));
  }
};

}  // namespace pyxo::detail
