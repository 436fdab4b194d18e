/*
 * Supplies the default hooks of a dialect, which add nothing and accept every attribute, and
 * records what a dialect brings along. Interfaces are owned by the dialect itself. Attribute
 * classes, type classes and promised interfaces go into tables of the context instead, under their
 * TypeIDs, so the context must outlive these calls.
 */
#include "pyxo/ir/Dialect.h"

#include "dosk/Process.h"
#include "pyxo/ir/ContextImpl.h"

namespace pyxo {

using dosk::LogicalResult;
using dosk::StringRef;
using dosk::success;

DialectInterface::~DialectInterface() = default;
PYXOContext *DialectInterface::getContext() const { return dialect->getContext(); }

Dialect::Dialect(StringRef name, PYXOContext *context, TypeID dialectID)
    : name(name.str()), context(context), dialectID(dialectID) {}
Dialect::~Dialect() = default;

void Dialect::getCanonicalizationPatterns(RewritePatternSet &) const {}
Operation *Dialect::materializeConstant(OpBuilder &, Attribute, Type, Location) { return nullptr; }
std::optional<Dialect::ParseOpHook> Dialect::getParseOperationHook(StringRef) const { return std::nullopt; }
Dialect::PrintOpHook Dialect::getOperationPrinter(Operation *) const { return nullptr; }
LogicalResult Dialect::verifyRegionArgAttribute(Operation *, unsigned, unsigned, NamedAttribute) {
  return success();
}
LogicalResult Dialect::verifyRegionResultAttribute(Operation *, unsigned, unsigned, NamedAttribute) {
  return success();
}
LogicalResult Dialect::verifyOperationAttribute(Operation *, NamedAttribute) { return success(); }
void *Dialect::getRegisteredInterfaceForOp(TypeID, OperationName) { return nullptr; }

void Dialect::addInterface(std::unique_ptr<DialectInterface> interface) {
  interfaces.push_back(std::move(interface));
}

DialectInterface *Dialect::getInterface(TypeID interfaceID) const {
  // Searches in the order of insertion, so if two interfaces have the same ID, the one added first
  // is returned.
  for (const auto &interface : interfaces)
    if (interface->getID() == interfaceID)
      return interface.get();
  return nullptr;
}

void Dialect::checkClassName(StringRef className) const {
  // The dot is part of the comparison: for the namespace "ab", the name "ab.x" passes, but "abc.x"
  // and plain "ab" are fatal errors.
  if (!className.starts_with(name + "."))
    dosk::report_fatal_error("the name of class '" + className.str() + "' doesn't begin with '" + name +
                             ".'");
}

void Dialect::addAttribute(TypeID typeID, AbstractAttribute &&record) {
  // Must come before the record is moved into the table, and keeps a class with a wrong prefix out
  // of it.
  checkClassName(record.getName());
  context->getImpl().attributeClasses.insert(typeID.getAsOpaquePointer(),
                                             std::make_unique<AbstractAttribute>(std::move(record)));
}
void Dialect::addType(TypeID typeID, AbstractType &&record) {
  checkClassName(record.getName());
  context->getImpl().typeClasses.insert(typeID.getAsOpaquePointer(),
                                        std::make_unique<AbstractType>(std::move(record)));
}

namespace dialect_extension_detail {

void addPromisedInterface(Dialect &dialect, TypeID classID, TypeID interfaceID) {
  // The dialect only leads to the context here. A promise is identified by the two TypeIDs alone,
  // so it is also found through another dialect of the same context.
  dialect.getContext()->getImpl().promisedInterfaces.emplace(classID, interfaceID);
}
bool hasPromisedInterface(Dialect &dialect, TypeID classID, TypeID interfaceID) {
  return dialect.getContext()->getImpl().promisedInterfaces.contains({classID, interfaceID});
}
void handleAdditionOfUndefinedPromisedInterface(Dialect &dialect, TypeID classID, TypeID interfaceID) {
  dialect.getContext()->getImpl().promisedInterfaces.erase({classID, interfaceID});
}

}  // namespace dialect_extension_detail
}  // namespace pyxo
