/*
 * Verifies symbols and function signatures, and finds the operation that a call refers to. A
 * callee is either a value, which leads to its defining operation, or a symbol, which is looked up
 * starting from the call. Function verification goes from the attribute arrays to the region
 * count, then to the type and the body, and stops at the first failure. Arguments and results
 * share the attribute checks, with a SignaturePart supplying what differs.
 */
#include "pyxo/interfaces/CallOpInterface.h"
#include "pyxo/interfaces/FunctionOpInterface.h"
#include "pyxo/interfaces/SymbolOpInterface.h"
#include "pyxo/ir/Traits.h"

namespace pyxo {

using dosk::LogicalResult;

// Symbols.

LogicalResult detail::verifySymbolOpInterface(Operation *self) {
  if (failed(verifySymbol(self)))
    return dosk::failure();
  if (self->getNumResults() != 0)
    return self->emitOpError("symbols must not have results");
  Operation *parent = self->getParentOp();
  // An unregistered parent is accepted, because its traits are unknown. A symbol without a parent
  // is accepted too.
  if (parent && parent->isRegistered() && !parent->hasTrait<OpTrait::SymbolTable>())
    return self->emitOpError("symbol's parent must have the SymbolTable trait");
  SymbolOpInterface symbol(self);
  if (!symbol.getNameAttr() && !symbol.isOptionalSymbol())
    return self->emitOpError() << "requires attribute '" << SymbolTable::getSymbolAttrName() << "'";
  return dosk::success();
}

// Calls.

Operation *call_interface_impl::resolveCallable(Operation *call, SymbolTableCollection *symbolTables) {
  CallInterfaceCallable callable = CallOpInterface(call).getCallableForCallee();
  // A value that is a block argument has no defining operation, so the result is null for it, just
  // as for an empty callee.
  if (Value value = callable.getValue())
    return value.getDefiningOp();
  if (!callable)
    return nullptr;
  // The collection keeps symbol tables between lookups, which pays off when many calls are
  // resolved.
  if (symbolTables)
    return symbolTables->lookupNearestSymbolFrom(call, callable.getSymbol());
  return SymbolTable::lookupNearestSymbolFrom(call, callable.getSymbol());
}

CallInterfaceCallable call_interface_impl::getNamedCallee(Operation *call) {
  return dyn_cast<SymbolRefAttr>(call->getAttr("callee"));
}

void call_interface_impl::setNamedCallee(Operation *call, CallInterfaceCallable callee) {
  // The attribute can hold only a symbol, so a callee that is a value removes it, as an empty one
  // does.
  if (SymbolRefAttr symbol = callee.getSymbol())
    call->setAttr("callee", symbol);
  else
    call->removeAttr("callee");
}

// Functions.

// These functions get attributes only from interface methods, since a class may store them under other names.

Attribute detail::removeArgAttrs(Operation *self) {
  ArgAndResultAttrsOpInterface op(self);
  // Must be read before the next line clears it, since the caller gets the old array.
  ArrayAttr removed = op.getArgAttrsAttr();
  op.setArgAttrsAttr({});
  return removed;
}

Attribute detail::removeResAttrs(Operation *self) {
  ArgAndResultAttrsOpInterface op(self);
  ArrayAttr removed = op.getResAttrsAttr();
  op.setResAttrsAttr({});
  return removed;
}

namespace {

/// Texts and accessors that differ between the arguments and the results of a function.
struct SignaturePart {
  const char *singular;
  const char *plural;
  // A pointer to a member function, so that one loop can call the dialect's check for either
  // arguments or results.
  LogicalResult (Dialect::*verifyAttribute)(Operation *, unsigned region, unsigned index, NamedAttribute);
};

constexpr SignaturePart arguments{"argument", "arguments", &Dialect::verifyRegionArgAttribute};
constexpr SignaturePart results{"result", "results", &Dialect::verifyRegionResultAttribute};

}  // namespace

/// Checks the attributes of one argument or result of a function.
static LogicalResult verifySignatureEntry(Operation *op, const SignaturePart &part, unsigned index,
                                          Attribute entry) {
  auto attributes = dyn_cast<DictionaryAttr>(entry);
  if (!attributes)
    return op->emitOpError() << "expects " << part.singular
                             << " attribute dictionary to be a DictionaryAttr, but got `" << entry << "`";
  for (NamedAttribute attribute : attributes) {
    auto [dialectName, rest] = attribute.getName().getValue().split('.');
    // Without a dot, split returns the whole name as its first part, so equal sizes mean that
    // there is no dialect prefix. For "llvm.noalias" the sizes are 4 and 12, and the name passes.
    if (dialectName.size() == attribute.getName().getValue().size())
      return op->emitOpError() << part.plural << " may only have dialect attributes";
    Dialect *dialect = op->getContext()->getOrLoadDialect(dialectName);
    // Attributes of a dialect that can't be loaded are accepted unchecked. The 0 is the region
    // number, as the signature belongs to the function's first region.
    if (dialect && failed((dialect->*part.verifyAttribute)(op, 0, index, attribute)))
      return dosk::failure();
  }
  return dosk::success();
}

static LogicalResult verifySignatureAttributes(Operation *op, const SignaturePart &part, ArrayAttr entries,
                                               size_t expectedCount) {
  // The array has an entry for each position, so an argument without attributes still needs an
  // empty dictionary.
  if (entries.size() != expectedCount)
    return op->emitOpError()
           << "expects " << part.singular
           << " attribute array to have the same number of elements as the number of function " << part.plural
           << ", got " << entries.size() << ", but expected " << expectedCount;
  unsigned index = 0;
  for (Attribute entry : entries)
    if (failed(verifySignatureEntry(op, part, index++, entry)))
      return dosk::failure();
  return dosk::success();
}

LogicalResult detail::verifyFunctionOpInterface(Operation *self) {
  FunctionOpInterface function(self);
  if (ArrayAttr attributes = function.getArgAttrsAttr())
    if (failed(verifySignatureAttributes(self, arguments, attributes, function.getArgumentTypes().size())))
      return dosk::failure();
  ArrayAttr resultAttributes = function.getResAttrsAttr();
  // An empty array is accepted for any number of results. For arguments, an empty array passes
  // only if the function has none.
  if (resultAttributes && !resultAttributes.empty())
    if (failed(verifySignatureAttributes(self, results, resultAttributes, function.getResultTypes().size())))
      return dosk::failure();

  // Must come before verifyBody, because verifyFunctionBody gets region 0 without checking that it
  // exists.
  if (self->getNumRegions() != 1)
    return self->emitOpError("expects one region");
  if (failed(function.verifyType()))
    return dosk::failure();
  return function.verifyBody();
}

LogicalResult detail::verifyFunctionBody(Operation *self) {
  Block *entry = self->getRegion(0).getEntryBlock();
  // A function without an entry block is a declaration, so there is nothing to compare with its
  // signature.
  if (!entry)
    return dosk::success();
  dosk::ArrayRef<Type> inputs = FunctionOpInterface(self).getArgumentTypes();
  // Comparing the counts first keeps getArgument(i) within range in the loop below.
  if (entry->getNumArguments() != inputs.size())
    return self->emitOpError() << "entry block must have " << inputs.size()
                               << " arguments to match function signature";
  for (unsigned i = 0; i < inputs.size(); ++i) {
    Type type = entry->getArgument(i).getType();
    if (type != inputs[i])
      return self->emitOpError()
             << "type of entry block argument #" << i << "(" << type
             << ") must match the type of the corresponding argument in function signature(" << inputs[i]
             << ")";
  }
  return dosk::success();
}

}  // namespace pyxo
