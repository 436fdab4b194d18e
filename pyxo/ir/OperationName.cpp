#include "pyxo/ir/OperationName.h"

#include <algorithm>

#include "dosk/Process.h"
#include "dosk/Stream.h"
#include "pyxo/ir/ContextImpl.h"
#include "pyxo/ir/OpHandle.h"
#include "pyxo/ir/OperationNameRegistry.h"
#include "pyxo/ir/Traits.h"
#include "pyxo/text/OpAsmPrinter.h"

namespace pyxo {

using dosk::failure;
using dosk::LogicalResult;
using dosk::StringRef;
using dosk::success;

// The common part of all models.

OperationName::Impl::Impl(StringRef name, Dialect *dialect, TypeID typeID, detail::InterfaceMap interfaces)
    : nameText(name), dialect(dialect), typeID(typeID), interfaces(std::move(interfaces)) {}

OperationName::Impl::~Impl() = default;

void OperationName::Impl::become(Impl &model) {
  dialect = model.dialect;
  typeID = model.typeID;
  propertiesTypeID = model.propertiesTypeID;
  interfaces = std::move(model.interfaces);
  attributeNames = std::move(model.attributeNames);
  facts = model.facts;
  registered = true;
}

namespace {

/// The model of unregistered operations.
class UnregisteredOperationModel final : public PropertylessOperationModel {
public:
  UnregisteredOperationModel() : PropertylessOperationModel({}, nullptr, TypeID(), detail::InterfaceMap()) {}

  LogicalResult foldHook(Operation *, dosk::ArrayRef<Attribute>, OperationName::FoldResults &) final {
    return failure();
  }
  void getCanonicalizationPatterns(RewritePatternSet &, PYXOContext *) final {}
  bool hasTrait(TypeID) final { return false; }
  OperationName::ParseAssemblyFn getParseAssemblyFn() final { return &OpState::parse; }
  void printAssembly(Operation *op, OpAsmPrinter &printer, StringRef defaultDialect) final {
    OpState::print(op, printer, defaultDialect);
  }
  LogicalResult verifyInvariants(Operation *) final { return success(); }
  LogicalResult verifyRegionInvariants(Operation *) final { return success(); }
};

/// The model of a name that was not registered when it was first used. Forwards all calls to the model of
/// unregistered operations or, as soon as the name is registered, to the registered model.
///
/// A host may read a program first, and then run a pass that loads the dialect. The operations and patterns
/// already refer to this object, so it can't be replaced. Without this class, the operations would stay
/// unregistered, so the pass would succeed and change nothing.
class ForwardingOperationModel final : public OperationName::Impl {
public:
  ForwardingOperationModel(StringRef name, Dialect *dialect)
      : Impl(name, dialect, TypeID(), detail::InterfaceMap()),
        model(std::make_unique<UnregisteredOperationModel>()) {}

  void registerModel(std::unique_ptr<Impl> registered) {
    become(*registered);
    model = std::move(registered);
  }

  LogicalResult foldHook(Operation *op, dosk::ArrayRef<Attribute> constants,
                         OperationName::FoldResults &results) final {
    return model->foldHook(op, constants, results);
  }
  void getCanonicalizationPatterns(RewritePatternSet &patterns, PYXOContext *context) final {
    model->getCanonicalizationPatterns(patterns, context);
  }
  bool hasTrait(TypeID trait) final { return model->hasTrait(trait); }
  OperationName::ParseAssemblyFn getParseAssemblyFn() final { return model->getParseAssemblyFn(); }
  void populateDefaultAttrs(const OperationName &name, NamedAttrList &attributes) final {
    model->populateDefaultAttrs(name, attributes);
  }
  void printAssembly(Operation *op, OpAsmPrinter &printer, StringRef defaultDialect) final {
    model->printAssembly(op, printer, defaultDialect);
  }
  LogicalResult verifyInvariants(Operation *op) final { return model->verifyInvariants(op); }
  LogicalResult verifyRegionInvariants(Operation *op) final { return model->verifyRegionInvariants(op); }
  std::optional<Attribute> getInherentAttr(Operation *op, StringRef name) final {
    return model->getInherentAttr(op, name);
  }
  bool setInherentAttr(Operation *op, StringAttr name, Attribute value) final {
    return model->setInherentAttr(op, name, value);
  }
  void populateInherentAttrs(Operation *op, NamedAttrList &attributes) final {
    model->populateInherentAttrs(op, attributes);
  }
  LogicalResult verifyInherentAttrs(OperationName name, NamedAttrList &attributes,
                                    EmitErrorFn emitError) final {
    return model->verifyInherentAttrs(name, attributes, emitError);
  }
  int getOpPropertyByteSize() final { return model->getOpPropertyByteSize(); }
  void initProperties(OperationName name, PropertyRef storage, PropertyRef initial) final {
    model->initProperties(name, storage, initial);
  }
  void deleteProperties(PropertyRef storage) final { model->deleteProperties(storage); }
  void populateDefaultProperties(OperationName name, PropertyRef storage) final {
    model->populateDefaultProperties(name, storage);
  }
  LogicalResult setPropertiesFromAttr(OperationName name, PropertyRef storage, Attribute value,
                                      EmitErrorFn emitError) final {
    return model->setPropertiesFromAttr(name, storage, value, emitError);
  }
  Attribute getPropertiesAsAttr(Operation *op) final { return model->getPropertiesAsAttr(op); }
  void copyProperties(PropertyRef destination, PropertyRef source) final {
    model->copyProperties(destination, source);
  }
  bool compareProperties(PropertyRef left, PropertyRef right) final {
    return model->compareProperties(left, right);
  }
  dosk::hash_code hashProperties(PropertyRef storage) final { return model->hashProperties(storage); }

private:
  std::unique_ptr<Impl> model;
};

StringRef getPrefix(StringRef name) { return name.split('.').first; }

}  // namespace

void PropertylessOperationModel::populateDefaultAttrs(const OperationName &, NamedAttrList &) {}
std::optional<Attribute> PropertylessOperationModel::getInherentAttr(Operation *, StringRef) {
  return std::nullopt;
}
bool PropertylessOperationModel::setInherentAttr(Operation *, StringAttr, Attribute) { return false; }
void PropertylessOperationModel::populateInherentAttrs(Operation *, NamedAttrList &) {}
LogicalResult PropertylessOperationModel::verifyInherentAttrs(OperationName, NamedAttrList &, EmitErrorFn) {
  return success();
}
int PropertylessOperationModel::getOpPropertyByteSize() { return 0; }
void PropertylessOperationModel::initProperties(OperationName, PropertyRef, PropertyRef) {}
void PropertylessOperationModel::deleteProperties(PropertyRef) {}
void PropertylessOperationModel::populateDefaultProperties(OperationName, PropertyRef) {}
LogicalResult PropertylessOperationModel::setPropertiesFromAttr(OperationName, PropertyRef, Attribute,
                                                                EmitErrorFn emitError) {
  return emitOptionalError(emitError, "this operation has empty properties");
}
Attribute PropertylessOperationModel::getPropertiesAsAttr(Operation *) { return Attribute(); }
void PropertylessOperationModel::copyProperties(PropertyRef, PropertyRef) {}
bool PropertylessOperationModel::compareProperties(PropertyRef, PropertyRef) { return true; }
dosk::hash_code PropertylessOperationModel::hashProperties(PropertyRef) { return dosk::hash_code(0); }

// Classes.

ClassOperationModel::ClassOperationModel(StringRef name, Dialect *dialect, const OperationHooks &hooks,
                                         bool limitsBlocks, TextCondition condition)
    : PropertylessOperationModel(name, dialect, hooks.getTypeID(), hooks.getInterfaces()),
      hooks(hooks),
      hasTextFor(condition),
      traits(hooks.getTraits()) {
  propertiesTypeID = TypeID::get<EmptyProperties>();
  this->limitsBlocks = limitsBlocks;
}

LogicalResult ClassOperationModel::foldHook(Operation *op, dosk::ArrayRef<Attribute> constants,
                                            OperationName::FoldResults &results) {
  return hooks.fold ? hooks.fold(op, constants, results) : failure();
}
void ClassOperationModel::getCanonicalizationPatterns(RewritePatternSet &patterns, PYXOContext *context) {
  if (hooks.getCanonicalizationPatterns)
    hooks.getCanonicalizationPatterns(patterns, context);
}
bool ClassOperationModel::hasTrait(TypeID trait) {
  return std::find(traits.begin(), traits.end(), trait) != traits.end();
}
OperationName::ParseAssemblyFn ClassOperationModel::getParseAssemblyFn() { return hooks.parse; }
void ClassOperationModel::printAssembly(Operation *op, OpAsmPrinter &printer, StringRef defaultDialect) {
  if (!hooks.print)
    return OpState::print(op, printer, defaultDialect);
  if (hasTextFor && !hasTextFor(op))
    return printer.printGenericOperation(op);
  OpState::printOpName(op, printer, defaultDialect);
  hooks.print(op, printer);
}
LogicalResult ClassOperationModel::verifyInvariants(Operation *op) { return hooks.verify(op); }
LogicalResult ClassOperationModel::verifyRegionInvariants(Operation *op) {
  return hooks.verifyRegions ? hooks.verifyRegions(op) : success();
}

// Names.

OperationName::OperationName(StringRef name, PYXOContext *context)
    : impl(context->getImpl().operationNames.getOrInsert(name, context)) {}

StringRef OperationName::getDialectNamespace() const {
  StringRef name = getStringRef();
  return name.contains('.') ? getPrefix(name) : StringRef();
}

StringRef OperationName::stripDialect() const {
  StringRef name = getStringRef();
  size_t dot = name.find('.');
  return dot == StringRef::npos ? name : name.drop_front(dot + 1);
}

dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, OperationName name) {
  return stream << name.getStringRef();
}

std::optional<RegisteredOperationName> RegisteredOperationName::lookup(TypeID typeID, PYXOContext *context) {
  if (OperationName::Impl *impl = context->getImpl().operationNames.lookupRegistered(typeID))
    return RegisteredOperationName(impl);
  return std::nullopt;
}

void RegisteredOperationName::insert(std::unique_ptr<OperationName::Impl> model,
                                     dosk::ArrayRef<StringRef> attributeNames) {
  model->getDialect()->checkClassName(model->nameText);
  PYXOContext *context = model->getDialect()->getContext();
  model->name = StringAttr::get(context, model->nameText);
  model->registered = true;
  for (StringRef name : attributeNames)
    model->attributeNames.push_back(StringAttr::get(context, name));

  auto has = [&]<template <class> class Trait>() { return model->hasTrait(TypeID::get<Trait>()); };
  model->facts.isTerminator = has.template operator()<OpTrait::IsTerminator>();
  model->facts.hasNoTerminator = has.template operator()<OpTrait::NoTerminator>();
  model->facts.isConstantLike = has.template operator()<OpTrait::ConstantLike>();
  model->facts.isIsolatedFromAbove = has.template operator()<OpTrait::IsIsolatedFromAbove>();
  model->facts.isSymbolTable = has.template operator()<OpTrait::SymbolTable>();
  model->facts.limitsBlocks = model->limitsBlocks || has.template operator()<OpTrait::SingleBlock>();
  model->facts.propertyBytes = static_cast<uint32_t>(model->getOpPropertyByteSize());
  context->getImpl().operationNames.insert(std::move(model));
}

// The names of a context.

namespace detail {

OperationName::Impl *OperationNameRegistry::getOrInsert(StringRef name, PYXOContext *context) {
  {
    std::lock_guard lock(mutex);
    auto found = entries.find(name);
    if (found != entries.end())
      return found->second.get();
  }
  // Loading the dialect may register the name, so the name is looked up again below.
  Dialect *dialect = name.contains('.') ? context->getOrLoadDialect(getPrefix(name)) : nullptr;
  StringAttr identifier = StringAttr::get(context, name);

  std::lock_guard lock(mutex);
  auto found = entries.find(name);
  if (found != entries.end())
    return found->second.get();
  auto entry = std::make_unique<ForwardingOperationModel>(name, dialect);
  OperationName::Impl *impl = entry.get();
  impl->setName(identifier);
  entries.emplace(impl->getNameText(), std::move(entry));
  return impl;
}

OperationName::Impl *OperationNameRegistry::lookupRegistered(TypeID typeID) const {
  std::lock_guard lock(mutex);
  auto found = registered.find(typeID);
  return found == registered.end() ? nullptr : found->second;
}

void OperationNameRegistry::adoptNames(Dialect &dialect) {
  std::lock_guard lock(mutex);
  for (auto &[name, model] : entries)
    if (!model->getDialect() && getPrefix(name) == dialect.getNamespace())
      model->setDialect(&dialect);
}

void OperationNameRegistry::insert(std::unique_ptr<OperationName::Impl> model) {
  std::lock_guard lock(mutex);
  OperationName::Impl *impl = model.get();
  if (auto found = entries.find(model->getNameText()); found == entries.end()) {
    entries.emplace(impl->getNameText(), std::move(model));
  } else {
    impl = found->second.get();
    if (impl->isRegistered() && impl->getTypeID() == model->getTypeID())
      return;
    if (impl->isRegistered())
      dosk::report_fatal_error("two operation classes have the name '" + impl->getNameText().str() + "'");
    static_cast<ForwardingOperationModel *>(impl)->registerModel(std::move(model));
  }
  registrationOrder.push_back(impl);
  registered.emplace(impl->getTypeID(), impl);
}

}  // namespace detail
}  // namespace pyxo
