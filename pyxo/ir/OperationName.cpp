/*
 * Gives equal operation names one shared entry per context, and answers questions about an
 * operation class through the model in that entry. Creating an OperationName finds or adds the
 * entry. A name without a class gets the base model, whose hooks know no traits, inherent
 * attributes or properties. Registration runs from RegisteredOperationName::insert, which
 * completes the model, to the registry, which puts it into the entry. The registry changes its
 * tables under one mutex, which must not be held while a dialect is loaded.
 */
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

// The model of unregistered operations.

OperationName::Impl::Impl(StringAttr name, Dialect *dialect, TypeID typeID, detail::InterfaceMap interfaces)
    : name(name), dialect(dialect), typeID(typeID), interfaces(std::move(interfaces)) {}

OperationName::Impl::~Impl() = default;

// Nothing is known about the meaning of an unregistered operation, so folding reports failure and
// leaves the results untouched.
LogicalResult OperationName::Impl::foldHook(Operation *, dosk::ArrayRef<Attribute>, FoldResults &) {
  return failure();
}
void OperationName::Impl::getCanonicalizationPatterns(RewritePatternSet &, PYXOContext *) {}
bool OperationName::Impl::hasTrait(TypeID) { return false; }
OperationName::ParseAssemblyFn OperationName::Impl::getParseAssemblyFn() { return &OpState::parse; }
void OperationName::Impl::printAssembly(Operation *op, OpAsmPrinter &printer, StringRef defaultDialect) {
  OpState::print(op, printer, defaultDialect);
}
// Both verifiers accept the operation, since there is no class whose rules it could break.
LogicalResult OperationName::Impl::verifyInvariants(Operation *) { return success(); }
LogicalResult OperationName::Impl::verifyRegionInvariants(Operation *) { return success(); }
void OperationName::Impl::populateDefaultAttrs(const OperationName &, NamedAttrList &) {}
// The answer is std::nullopt rather than a null attribute, so the name counts as not inherent.
// setInherentAttr returns false for the same reason.
std::optional<Attribute> OperationName::Impl::getInherentAttr(Operation *, StringRef) { return std::nullopt; }
bool OperationName::Impl::setInherentAttr(Operation *, StringAttr, Attribute) { return false; }
void OperationName::Impl::populateInherentAttrs(Operation *, NamedAttrList &) {}
LogicalResult OperationName::Impl::verifyInherentAttrs(OperationName, NamedAttrList &, EmitErrorFn) {
  return success();
}
int OperationName::Impl::getOpPropertyByteSize() { return 0; }
void OperationName::Impl::initProperties(OperationName, PropertyRef, PropertyRef) {}
void OperationName::Impl::deleteProperties(PropertyRef) {}
void OperationName::Impl::populateDefaultProperties(OperationName, PropertyRef) {}
// OperationState::setPropertiesFromAttribute calls this hook even for a name without properties,
// and the value is then refused with this message.
LogicalResult OperationName::Impl::setPropertiesFromAttr(OperationName, PropertyRef, Attribute,
                                                         EmitErrorFn emitError) {
  return emitOptionalError(emitError, "this operation has empty properties");
}
Attribute OperationName::Impl::getPropertiesAsAttr(Operation *) { return Attribute(); }
void OperationName::Impl::copyProperties(PropertyRef, PropertyRef) {}
// Without properties, there is nothing in which two operations could differ here. Equal properties
// need equal hashes, so hashProperties returns a constant.
bool OperationName::Impl::compareProperties(PropertyRef, PropertyRef) { return true; }
dosk::hash_code OperationName::Impl::hashProperties(PropertyRef) { return dosk::hash_code(0); }

// Classes.

ClassOperationModel::ClassOperationModel(StringRef name, Dialect *dialect, const OperationHooks &hooks,
                                         TextCondition condition)
    : Impl(StringAttr::get(dialect->getContext(), name), dialect, hooks.getTypeID(), hooks.getInterfaces()),
      hooks(hooks),
      hasTextFor(condition),
      traits(hooks.getTraits()) {
  // The field belongs to the base class, so it can't be set in the initializer list.
  propertiesTypeID = TypeID::get<EmptyProperties>();
}

LogicalResult ClassOperationModel::foldHook(Operation *op, dosk::ArrayRef<Attribute> constants,
                                            OperationName::FoldResults &results) {
  // A missing hook gives the same result as the base model.
  return hooks.fold ? hooks.fold(op, constants, results) : failure();
}
void ClassOperationModel::getCanonicalizationPatterns(RewritePatternSet &patterns, PYXOContext *context) {
  if (hooks.getCanonicalizationPatterns)
    hooks.getCanonicalizationPatterns(patterns, context);
}
bool ClassOperationModel::hasTrait(TypeID trait) {
  // This is a linear search. For the traits that have a bit in Facts, getFacts gives the answer
  // without it.
  return std::find(traits.begin(), traits.end(), trait) != traits.end();
}
OperationName::ParseAssemblyFn ClassOperationModel::getParseAssemblyFn() { return hooks.parse; }
// Without a print hook, this does the same as the base model. With one, the condition can still
// send a single operation to the generic form. Otherwise the name is printed first, because the
// hook isn't given the default dialect that printOpName takes.
void ClassOperationModel::printAssembly(Operation *op, OpAsmPrinter &printer, StringRef defaultDialect) {
  if (!hooks.print)
    return OpState::print(op, printer, defaultDialect);
  if (hasTextFor && !hasTextFor(op))
    return printer.printGenericOperation(op);
  OpState::printOpName(op, printer, defaultDialect);
  hooks.print(op, printer);
}
// The verify hook is called without a test, so it must be set. verifyRegions may be null, which
// counts as success.
LogicalResult ClassOperationModel::verifyInvariants(Operation *op) { return hooks.verify(op); }
LogicalResult ClassOperationModel::verifyRegionInvariants(Operation *op) {
  return hooks.verifyRegions ? hooks.verifyRegions(op) : success();
}

// Names.

static StringRef getPrefix(StringRef name) { return name.split('.').first; }

OperationName::OperationName(StringRef name, PYXOContext *context)
    : OperationName(context->getImpl().operationNames.getOrInsert(name, context)) {}

StringRef OperationName::getDialectNamespace() const {
  StringRef name = getStringRef();
  return name.contains('.') ? getPrefix(name) : StringRef();
}

StringRef OperationName::stripDialect() const {
  StringRef name = getStringRef();
  // Only the first dot counts: for a.b.c, the dot is at 1, and dropping 2 characters leaves b.c.
  size_t dot = name.find('.');
  return dot == StringRef::npos ? name : name.drop_front(dot + 1);
}

dosk::raw_ostream &operator<<(dosk::raw_ostream &stream, OperationName name) {
  return stream << name.getStringRef();
}

std::optional<RegisteredOperationName> RegisteredOperationName::lookup(TypeID typeID, PYXOContext *context) {
  // The registry returns a null name for an unknown class, which becomes an empty optional here.
  if (OperationName name = context->getImpl().operationNames.lookupRegistered(typeID))
    return RegisteredOperationName(name);
  return std::nullopt;
}

void RegisteredOperationName::insert(std::unique_ptr<OperationName::Impl> model,
                                     dosk::ArrayRef<StringRef> attributeNames) {
  model->getDialect()->checkClassName(model->name.getValue());
  PYXOContext *context = model->getDialect()->getContext();
  for (StringRef name : attributeNames)
    model->attributeNames.push_back(StringAttr::get(context, name));

  auto has = [&]<template <class> class Trait>() { return model->hasTrait(TypeID::get<Trait>()); };
  // The facts must be set before the model goes to the registry, because from then on other
  // threads can read them without a lock.
  model->facts.isTerminator = has.template operator()<OpTrait::IsTerminator>();
  model->facts.hasNoTerminator = has.template operator()<OpTrait::NoTerminator>();
  model->facts.isConstantLike = has.template operator()<OpTrait::ConstantLike>();
  model->facts.isIsolatedFromAbove = has.template operator()<OpTrait::IsIsolatedFromAbove>();
  model->facts.isSymbolTable = has.template operator()<OpTrait::SymbolTable>();
  model->facts.limitsBlocks = model->limitsBlocks || has.template operator()<OpTrait::SingleBlock>();
  // Zero makes hasProperties false, and then OperationState allocates no storage for the name.
  model->facts.propertyBytes = static_cast<uint32_t>(model->getOpPropertyByteSize());
  context->getImpl().operationNames.insert(std::move(model));
}

// The names of a context.

namespace detail {

OperationName OperationNameRegistry::getOrInsert(StringRef name, PYXOContext *context) {
  {
    // The lock ends with this block. Registering a class locks the same mutex, so holding it while
    // the dialect is loaded could block this thread forever.
    std::lock_guard lock(mutex);
    auto found = entries.find(name);
    if (found != entries.end())
      return OperationName(&found->second);
  }
  // Loading the dialect may register the name, so the name is looked up again below.
  Dialect *dialect = name.contains('.') ? context->getOrLoadDialect(getPrefix(name)) : nullptr;
  // The keys of the map don't own their text. The key is therefore taken from the interned
  // identifier, since the caller's text may not live as long as the entry.
  StringAttr identifier = StringAttr::get(context, name);

  std::lock_guard lock(mutex);
  OperationName::Entry &entry = entries[identifier.getValue()];
  // A model can be here already, from a class that the dialect registered or from another thread
  // that added the name meanwhile, and must stay. A new entry gets its model under this lock, so
  // adoptNames can use the model of an entry without a test.
  if (!entry.model)
    entry.model = std::make_unique<OperationName::Impl>(identifier, dialect, TypeID(), InterfaceMap());
  return OperationName(&entry);
}

OperationName OperationNameRegistry::lookupRegistered(TypeID typeID) const {
  std::lock_guard lock(mutex);
  auto found = registered.find(typeID);
  return found == registered.end() ? OperationName() : found->second;
}

// Only the dialect pointer changes. The model remains that of an unregistered operation until a
// class is inserted for the name.
void OperationNameRegistry::adoptNames(Dialect &dialect) {
  std::lock_guard lock(mutex);
  for (auto &[name, entry] : entries)
    if (!entry.model->getDialect() && getPrefix(name) == dialect.getNamespace())
      entry.model->setDialect(&dialect);
}

void OperationNameRegistry::insert(std::unique_ptr<OperationName::Impl> model) {
  std::lock_guard lock(mutex);
  StringRef name = model->getName().getValue();
  OperationName::Entry &entry = entries[name];
  if (entry.model && entry.model->isRegistered()) {
    // For the same class, the first model stays, and the new one is destroyed on return.
    if (entry.model->getTypeID() != model->getTypeID())
      dosk::report_fatal_error("two operation classes have the name '" + name.str() + "'");
    return;
  }
  // Assigning over the old model would destroy it while pointers from getImpl may still be in use.
  if (entry.model)
    replacedModels.push_back(std::move(entry.model));
  // Names point to the entry and fetch the model at each call, so names created earlier switch to
  // the class here.
  entry.model = std::move(model);
  registrationOrder.push_back(OperationName(&entry));
  // The parameter is null after the move, so the TypeID is read through the entry. If one class is
  // registered under two names, emplace keeps the first for lookupRegistered.
  registered.emplace(entry.model->getTypeID(), OperationName(&entry));
}

}  // namespace detail
}  // namespace pyxo
