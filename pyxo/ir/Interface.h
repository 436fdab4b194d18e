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

/// The handle of an interface: an attribute, type or operation, together with the method table of its class.
/// Null if the class doesn't have the interface.
///
/// `Handle` is `Attribute`, `Type` or `OpState`. `Traits` contains the method table `Concept`, and templates
/// that fill such a table for a class. `Concrete::getInterfaceFor(value)` finds the table.
template <class Concrete, class Handle, class Traits>
class InterfaceHandle : public Handle {
public:
  using Base = InterfaceHandle;
  using Concept = typename Traits::Concept;
  template <class T>
  using Model = typename Traits::template Model<T>;
  template <class T>
  using FallbackModel = typename Traits::template FallbackModel<T>;

  InterfaceHandle() = default;
  InterfaceHandle(std::nullptr_t) {}
  InterfaceHandle(Handle value)
      : InterfaceHandle(value, value ? Concrete::getInterfaceFor(value) : nullptr) {}
  /// For callers that already have the table. Without a table, the handle is null.
  InterfaceHandle(Handle value, const Concept *methods)
      : Handle(methods ? value : Handle()), methods(methods) {}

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
  /// Converts the handle to a base interface. `known` is the method table of the base interface. It is null
  /// if the class got the base interface after this one; the table is then looked up.
  template <class BaseInterface>
  BaseInterface asBase(const typename BaseInterface::Concept *known) const {
    const Handle &value = *this;
    return known ? BaseInterface(value, known) : BaseInterface(value);
  }

private:
  const Concept *methods = nullptr;
};

/// The common part of attribute and type interfaces. They find the method table in the record of the class.
template <class Concrete, class Handle, class Traits>
class AttrOrTypeInterface : public InterfaceHandle<Concrete, Handle, Traits> {
public:
  using InterfaceBase = AttrOrTypeInterface;
  using typename InterfaceHandle<Concrete, Handle, Traits>::Concept;
  using InterfaceHandle<Concrete, Handle, Traits>::InterfaceHandle;

  /// Calls `Concrete::getInterfaceFor`, since the result may differ between attributes or types of the same
  /// class.
  static bool classof(Handle value) { return Concrete::getInterfaceFor(value) != nullptr; }
  static Concrete castFrom(Handle value) { return Concrete(value); }
  static Concrete dynCastFrom(Handle value) { return Concrete(value); }

  static const Concept *getInterfaceFor(Handle value) {
    return static_cast<const Concept *>(value.getAbstractClass().getInterface(Concrete::getInterfaceID()));
  }

  /// Attaches the interface to a class that doesn't list it. `ConcreteModel` has a static function for each
  /// method; the first parameter is the attribute or type. A class that is not registered in the context is a
  /// fatal error.
  template <class AttrOrTypeClass, class ConcreteModel>
  static void attachModel(PYXOContext *context) {
    InterfaceMap &interfaces =
        prepareAttachment<AbstractClass<Handle>>(AttrOrTypeClass::getTypeID(), context);
    interfaces.attachModel<typename Concrete::template FallbackModel<ConcreteModel>>();
  }

private:
  /// Returns the interfaces of the class, to which this one is then added. If the dialect has promised to add
  /// it, removes the promise.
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
