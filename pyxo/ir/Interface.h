#pragma once

#include "dosk/Process.h"
#include "pyxo/ir/InterfaceMap.h"
#include "pyxo/ir/TypeID.h"

namespace pyxo {

class Dialect;
class PYXOContext;

namespace dialect_extension_detail {
PYXO_EXPORT void handleAdditionOfUndefinedPromisedInterface(Dialect &dialect, TypeID classID,
                                                            TypeID interfaceID);
}

}  // namespace pyxo

namespace pyxo::detail {

template <class Handle>
class AbstractClass;

/// The handle of an interface: a value and the method table of its class. Null when the class has none.
///
/// `ValueT` is `Attribute`, `Type` or `OpState`; `Traits` holds the table `Concept` and the templates that
/// fill one for a class. `Concrete::getInterfaceFor(value)` finds the table.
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
  InterfaceHandle(ValueT value)
      : InterfaceHandle(value, value ? Concrete::getInterfaceFor(value) : nullptr) {}
  /// For whoever has the table already; without one the handle is null.
  InterfaceHandle(ValueT value, const Concept *methods)
      : ValueT(methods ? value : ValueT()), methods(methods) {}

  static TypeID getInterfaceID() {
    static_assert(
        !requires { typename Concrete::template Trait<Concrete>; } ||
            requires { typename Concrete::template Trait<Concrete>::ModelT; },
        "the Trait<T> of an interface needs 'using ModelT = Model<T>;': the methods of classes that "
        "list it");
    return TypeID::get<Concrete>();
  }

protected:
  const Concept *getMethods() const { return methods; }
  /// The same value as what this interface builds on. `known` is the table of that, if it was there before
  /// this one.
  template <class BaseInterface>
  BaseInterface asBase(const typename BaseInterface::Concept *known) const {
    const ValueT &value = *this;
    return known ? BaseInterface(value, known) : BaseInterface(value);
  }

private:
  const Concept *methods = nullptr;
};

/// The part that attribute and type interfaces share: the table stands in the record of the class.
template <class Concrete, class ValueT, class Traits>
class AttrOrTypeInterface : public InterfaceHandle<Concrete, ValueT, Traits> {
public:
  using InterfaceBase = AttrOrTypeInterface;
  using typename InterfaceHandle<Concrete, ValueT, Traits>::Concept;
  using InterfaceHandle<Concrete, ValueT, Traits>::InterfaceHandle;

  /// Asks `Concrete`, whose answer may differ from one value of a class to the next.
  static bool classof(ValueT value) { return Concrete::getInterfaceFor(value) != nullptr; }
  static Concrete castFrom(ValueT value) { return Concrete(value); }
  static Concrete dynCastFrom(ValueT value) { return Concrete(value); }

  static const Concept *getInterfaceFor(ValueT value) {
    return static_cast<const Concept *>(value.getAbstractClass().getInterface(Concrete::getInterfaceID()));
  }

  /// Gives the interface to a class that does not list it. `ConcreteModel` has a static function for each
  /// method, which takes the value first. A class that is not registered in the context is a fatal error.
  template <class ValueClass, class ConcreteModel>
  static void attachModel(PYXOContext *context) {
    InterfaceMap &interfaces = prepareAttachment<AbstractClass<ValueT>>(ValueClass::getTypeID(), context);
    interfaces.attachModel<typename Concrete::template FallbackModel<ConcreteModel>>();
  }

private:
  /// The map of the class, once whoever promised the interface has been told that it comes.
  template <class Record>
  static InterfaceMap &prepareAttachment(TypeID classID, PYXOContext *context) {
    Record *record = Record::lookupMutable(classID, context);
    if (!record)
      dosk::report_fatal_error(
          "Registering an interface for an attribute/type that is not itself registered.");
    dialect_extension_detail::handleAdditionOfUndefinedPromisedInterface(record->getDialect(), classID,
                                                                         Concrete::getInterfaceID());
    return record->getInterfaceMap();
  }
};

}  // namespace pyxo::detail
