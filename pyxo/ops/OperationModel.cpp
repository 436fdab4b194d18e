/*
 * Connects generated operation classes to the interface through which the framework handles
 * operations, with function pointers and a property table in place of a model class for each
 * operation. `registerOperation` picks a model with or without properties and hands it to the
 * registry. Later calls arrive at the virtual methods, which pass them to a hook or to a function
 * that reads the property table. The models keep the hooks by reference and the table by pointer,
 * so both must outlive them.
 */
#include "pyxo/ops/OperationModel.h"

#include <algorithm>

#include "pyxo/ops/PropertyTable.h"
#include "pyxo/text/OpAsmPrinter.h"

namespace pyxo {

namespace {

// Serves operations without properties directly and is the base for those with properties. The
// hooks for the type ID, traits, interfaces and `verify` are called without a null test, so they
// must be set. `print`, `fold`, `verifyRegions` and `getCanonicalizationPatterns` may be null.
class DescribedModel : public PropertylessOperationModel {
public:
  DescribedModel(Dialect &dialect, const OperationDescription &description, const OperationHooks &hooks,
                 TextCondition condition)
      : PropertylessOperationModel(description.name, &dialect, hooks.getTypeID(), hooks.getInterfaces()),
        hooks(hooks),
        hasTextFor(condition),
        traits(hooks.getTraits()) {
    // Only a default: the constructor of `ModelWithProperties` runs later and replaces it with the
    // type of the real properties.
    propertiesTypeID = TypeID::get<EmptyProperties>();
    // One group with a count of zero or more is enough: counts of -1 and 1 set the flag, while -1
    // and -1 leave it unchanged.
    for (const RegionGroup &group : description.regions)
      limitsBlocks |= group.blocks >= 0;
  }

  dosk::LogicalResult foldHook(Operation *op, dosk::ArrayRef<Attribute> constants,
                               OperationName::FoldResults &results) override {
    // Without a hook, `results` stays untouched.
    return hooks.fold ? hooks.fold(op, constants, results) : dosk::failure();
  }
  void getCanonicalizationPatterns(RewritePatternSet &patterns, PYXOContext *context) override {
    if (hooks.getCanonicalizationPatterns)
      hooks.getCanonicalizationPatterns(patterns, context);
  }
  bool hasTrait(TypeID trait) override {
    return std::find(traits.begin(), traits.end(), trait) != traits.end();
  }
  OperationName::ParseAssemblyFn getParseAssemblyFn() override { return hooks.parse; }
  void printAssembly(Operation *op, OpAsmPrinter &printer, dosk::StringRef defaultDialect) override {
    if (!hooks.print)
      return OpState::print(op, printer, defaultDialect);
    // Must be decided before the name is printed, or the generic form would follow a name that is
    // already written.
    if (hasTextFor && !hasTextFor(op))
      return printer.printGenericOperation(op);
    OpState::printOpName(op, printer, defaultDialect);
    hooks.print(op, printer);
  }
  // The verifier calls this before it visits nested operations, so the hook can't rely on them
  // being valid. Checks that do belong in `verifyRegionInvariants`, which runs after the visit.
  dosk::LogicalResult verifyInvariants(Operation *op) override { return hooks.verify(op); }
  dosk::LogicalResult verifyRegionInvariants(Operation *op) override {
    return hooks.verifyRegions ? hooks.verifyRegions(op) : dosk::success();
  }

private:
  const OperationHooks &hooks;
  TextCondition hasTextFor;
  dosk::ArrayRef<TypeID> traits;
};

class ModelWithProperties final : public DescribedModel {
public:
  ModelWithProperties(Dialect &dialect, const OperationDescription &description, const OperationHooks &hooks,
                      TextCondition condition)
      : DescribedModel(dialect, description, hooks, condition), table(description.properties) {
    propertiesTypeID = table->lifetime->getTypeID();
  }

  std::optional<Attribute> getInherentAttr(Operation *op, dosk::StringRef name) override {
    return pyxo::getInherentAttr(table, op->getContext(), propertiesOf(op), name);
  }
  void setInherentAttr(Operation *op, StringAttr name, Attribute value) override {
    pyxo::setInherentAttr(table, propertiesOf(op), name.getValue(), value);
  }
  void populateInherentAttrs(Operation *op, NamedAttrList &attributes) override {
    pyxo::populateInherentAttrs(table, op->getContext(), propertiesOf(op), attributes);
  }
  dosk::LogicalResult verifyInherentAttrs(OperationName, NamedAttrList &attributes,
                                          EmitErrorFn emitError) override {
    return pyxo::verifyInherentAttrs(table, attributes, emitError);
  }
  int getOpPropertyByteSize() override { return static_cast<int>(table->lifetime->size); }
  // `storage` holds no object yet, so one is constructed first, as a copy if `initial` is given.
  // The defaults come last in both cases, because they are written into an existing object.
  void initProperties(OperationName name, PropertyRef storage, PropertyRef initial) override {
    if (initial)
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
    // Assigns instead of constructing, so unlike in `initProperties`, `destination` must already
    // hold an object.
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
  std::unique_ptr<DescribedModel> model;
  if (description.properties)
    model = std::make_unique<ModelWithProperties>(dialect, description, hooks, condition);
  else
    model = std::make_unique<DescribedModel>(dialect, description, hooks, condition);
  // The registry takes ownership of the model. The names come from `hooks`, not from the model, so
  // moving it away does not affect them.
  RegisteredOperationName::insert(std::move(model), hooks.getAttributeNames());
}

}  // namespace pyxo
