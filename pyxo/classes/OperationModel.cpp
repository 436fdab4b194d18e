#include "pyxo/classes/OperationClass.h"

namespace pyxo {

namespace {

/// The model of an operation class with properties.
class ModelWithProperties final : public ClassOperationModel {
public:
  ModelWithProperties(Dialect *dialect, const OperationDescription &description, const OperationHooks &hooks,
                      bool limitsBlocks, TextCondition condition)
      : ClassOperationModel(description.name, dialect, hooks, limitsBlocks, condition),
        table(description.properties) {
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

}  // namespace

void registerOperation(Dialect &dialect, const OperationDescription &description, const OperationHooks &hooks,
                       TextCondition condition) {
  bool limitsBlocks = std::any_of(description.regions.begin(), description.regions.end(),
                                  [](const RegionGroup &group) { return group.blocks >= 0; });
  std::unique_ptr<OperationName::Impl> model;
  if (description.properties)
    model = std::make_unique<ModelWithProperties>(&dialect, description, hooks, limitsBlocks, condition);
  else
    model = std::make_unique<ClassOperationModel>(description.name, &dialect, hooks, limitsBlocks, condition);
  RegisteredOperationName::insert(std::move(model), hooks.getAttributeNames());
}

}  // namespace pyxo
