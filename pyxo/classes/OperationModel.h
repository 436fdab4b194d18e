#pragma once

#include <type_traits>

#include "pyxo/classes/PropertyTable.h"

// The models of operation classes that were generated from definitions.

namespace pyxo {

/// The model of a class with properties. `ClassOperationModel` is the model of the others.
class PYXO_EXPORT ModelWithProperties : public ClassOperationModel {
public:
  ModelWithProperties(const OperationDescription &description, Dialect *dialect, const OperationHooks &hooks)
      : ClassOperationModel(description, dialect, hooks), table(description.properties) {
    propertiesTypeID = table->lifetime->getTypeID();
  }

  std::optional<Attribute> getInherentAttr(Operation *op, dosk::StringRef name) override {
    return pyxo::getInherentAttr(table, op->getContext(), propertiesOf(op), name);
  }
  bool setInherentAttr(Operation *op, StringAttr name, Attribute value) override {
    return pyxo::setInherentAttr(table, propertiesOf(op), name.getValue(), value);
  }
  void populateInherentAttrs(Operation *op, NamedAttrList &attributes) override {
    pyxo::populateInherentAttrs(table, op->getContext(), propertiesOf(op), attributes);
  }
  dosk::LogicalResult verifyInherentAttrs(OperationName, NamedAttrList &attributes,
                                          EmitErrorFn emitError) override {
    return pyxo::verifyInherentAttrs(table, attributes, emitError);
  }
  int getOpPropertyByteSize() override { return static_cast<int>(table->lifetime->size); }
  void initProperties(OperationName name, PropertyRef storage, PropertyRef initial) override {
    // Ignores the initial properties if they belong to another class with the same operation name.
    if (initial.getTypeID() == propertiesTypeID)
      table->lifetime->copyConstruct(storage.getStorage(), initial.getStorage());
    else
      table->lifetime->construct(storage.getStorage());
    populateDefaultProperties(name, storage);
  }
  void deleteProperties(PropertyRef storage) override { table->lifetime->destroy(storage.getStorage()); }
  void populateDefaultProperties(OperationName name, PropertyRef storage) override {
    pyxo::populateDefaultProperties(table, name.getContext(), storage.getStorage());
  }
  dosk::LogicalResult setPropertiesFromAttr(OperationName, PropertyRef storage, Attribute value,
                                            EmitErrorFn emitError) override {
    return pyxo::setPropertiesFromAttr(table, storage.getStorage(), value, emitError);
  }
  Attribute getPropertiesAsAttr(Operation *op) override {
    return pyxo::getPropertiesAsAttr(table, op->getContext(), propertiesOf(op));
  }
  void copyProperties(PropertyRef destination, PropertyRef source) override {
    table->lifetime->assign(destination.getStorage(), source.getStorage());
  }
  bool compareProperties(PropertyRef left, PropertyRef right) override {
    return table->lifetime->equal(left.getStorage(), right.getStorage());
  }
  dosk::hash_code hashProperties(PropertyRef storage) override {
    return pyxo::computePropertiesHash(table, storage.getStorage());
  }

private:
  static void *propertiesOf(Operation *op) { return op->getPropertiesStorage().getStorage(); }

  const PropertyTable *table;
};

namespace detail {

/// The base of the model of the generated class `X`.
template <class X>
using GeneratedModel = std::conditional_t<std::is_same_v<typename X::Properties, EmptyProperties>,
                                          ClassOperationModel, ModelWithProperties>;

}  // namespace detail

/// The model of the generated class `X`.
template <class X>
requires std::is_same_v<std::remove_cvref_t<decltype(X::description)>, OperationDescription>
class RegisteredOperationName::Model<X> final : public detail::GeneratedModel<X> {
public:
  explicit Model(Dialect *dialect) : detail::GeneratedModel<X>(X::description, dialect, operationHooks<X>) {}
};

/// Registers a generated class, as `RegisteredOperationName::insert<X>` does, but needs no class `Model<X>`.
/// Hundreds of such classes would make the library larger and slower to load.
PYXO_EXPORT void registerOperation(Dialect &dialect, const OperationDescription &description,
                                   const OperationHooks &hooks);

}  // namespace pyxo
