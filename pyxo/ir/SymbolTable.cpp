#include "pyxo/ir/SymbolTable.h"

#include "pyxo/interfaces/SymbolUserAttrInterface.h"
#include "pyxo/interfaces/SymbolUserOpInterface.h"
#include "pyxo/ir/SubElements.h"
#include "pyxo/ir/Verifier.h"

namespace pyxo {

using dosk::LogicalResult;

// Symbols.

constexpr SymbolTable::Visibility visibilities[] = {
    SymbolTable::Visibility::Public, SymbolTable::Visibility::Private, SymbolTable::Visibility::Nested};

dosk::StringRef stringifyVisibility(SymbolTable::Visibility visibility) {
  switch (visibility) {
  case SymbolTable::Visibility::Public:
    return "public";
  case SymbolTable::Visibility::Private:
    return "private";
  case SymbolTable::Visibility::Nested:
    return "nested";
  }
  return "";
}

static std::optional<SymbolTable::Visibility> symbolizeVisibility(dosk::StringRef text) {
  for (SymbolTable::Visibility visibility : visibilities)
    if (text == stringifyVisibility(visibility))
      return visibility;
  return std::nullopt;
}

StringAttr SymbolTable::getSymbolName(Operation *symbol) {
  return symbol->getAttrOfType<StringAttr>(getSymbolAttrName());
}

SymbolTable::Visibility SymbolTable::getSymbolVisibility(Operation *symbol) {
  auto text = symbol->getAttrOfType<StringAttr>(getVisibilityAttrName());
  return text ? symbolizeVisibility(text.getValue()).value_or(Visibility::Public) : Visibility::Public;
}

void SymbolTable::setSymbolVisibility(Operation *symbol, Visibility visibility) {
  if (visibility == Visibility::Public)
    symbol->removeAttr(getVisibilityAttrName());
  else
    symbol->setAttr(getVisibilityAttrName(),
                    StringAttr::get(symbol->getContext(), stringifyVisibility(visibility)));
}

LogicalResult detail::verifySymbol(Operation *op) {
  Attribute attribute = op->getAttr(SymbolTable::getVisibilityAttrName());
  if (!attribute)
    return dosk::success();
  auto text = dyn_cast<StringAttr>(attribute);
  if (text && symbolizeVisibility(text.getValue()))
    return dosk::success();
  InFlightDiagnostic error = op->emitOpError("invalid visibility '");
  text ? error << text : error << attribute;
  return error << "', expected 'public', 'private', or 'nested'";
}

// Lookup.

static bool isSymbolTable(Operation *op) { return op->getName().getFacts().isSymbolTable; }

/// Returns false for most operations, because they have no attributes. This makes it quick to skip them.
static bool mayHaveAttributes(Operation *op) {
  return op->getName().hasProperties() || !op->getDiscardableAttrDictionary().empty();
}

/// Calls the callback for each symbol in a table. These are the named operations directly in its regions.
template <class Callback>
static void forEachSymbol(Operation *table, Callback callback) {
  for (Region &region : table->getRegions())
    for (Block &block : region)
      for (Operation &op : block)
        if (StringAttr name = mayHaveAttributes(&op) ? SymbolTable::getSymbolName(&op) : StringAttr())
          callback(name, &op);
}

/// Removes the type of a name. Names with the same text but different types are different attributes,
/// although they name the same symbol.
static StringAttr withoutType(StringAttr name) {
  return isa<NoneType>(name.getType()) ? name : StringAttr::get(name.getContext(), name.getValue());
}

SymbolTable::SymbolTable(Operation *table) {
  forEachSymbol(table, [&](StringAttr name, Operation *op) {
    symbols.insert(withoutType(name).getAsOpaquePointer(), op);
  });
}

Operation *SymbolTable::lookup(StringAttr name) const {
  Operation *const *found = symbols.find(withoutType(name).getAsOpaquePointer());
  return found ? *found : nullptr;
}

Operation *SymbolTable::getNearestSymbolTable(Operation *from) {
  while (from && !isSymbolTable(from))
    from = from->getParentOp();
  return from;
}

Operation *SymbolTable::lookupSymbolIn(Operation *table, StringAttr name) {
  Operation *found = nullptr;
  forEachSymbol(table, [&](StringAttr other, Operation *op) {
    if (!found && other.getValue() == name.getValue())
      found = op;
  });
  return found;
}

/// Resolves a reference, beginning in `table`. `find` returns the symbol with a given name in a given table.
template <class Find>
static Operation *followReference(Operation *table, SymbolRefAttr reference, Find find) {
  Operation *symbol = find(table, reference.getRootReference());
  for (FlatSymbolRefAttr nested : reference.getNestedReferences()) {
    if (!symbol || !isSymbolTable(symbol))
      return nullptr;
    symbol = find(symbol, nested.getAttr());
  }
  return symbol;
}

/// Calls `lookup` for the symbol tables around an operation, from the innermost outwards, until it finds
/// something.
template <class Lookup>
static Operation *searchOutwards(Operation *from, Lookup lookup) {
  for (Operation *table = SymbolTable::getNearestSymbolTable(from); table;
       table = SymbolTable::getNearestSymbolTable(table->getParentOp()))
    if (Operation *found = lookup(table))
      return found;
  return nullptr;
}

Operation *SymbolTable::lookupSymbolIn(Operation *table, SymbolRefAttr reference) {
  return followReference(table, reference,
                         [](Operation *inner, StringAttr name) { return lookupSymbolIn(inner, name); });
}

Operation *SymbolTable::lookupNearestSymbolFrom(Operation *from, SymbolRefAttr reference) {
  return searchOutwards(from, [&](Operation *table) { return lookupSymbolIn(table, reference); });
}

SymbolTable &SymbolTableCollection::getSymbolTable(Operation *table) {
  return tables.try_emplace(table, table).first->second;
}

Operation *SymbolTableCollection::lookupSymbolIn(Operation *table, SymbolRefAttr reference) {
  return followReference(table, reference, [&](Operation *inner, StringAttr name) {
    return getSymbolTable(inner).lookup(name);
  });
}

Operation *SymbolTableCollection::lookupNearestSymbolFrom(Operation *from, SymbolRefAttr reference) {
  return searchOutwards(from, [&](Operation *table) { return lookupSymbolIn(table, reference); });
}

// Uses.

/// The index of the part of a reference that names the symbol: 0 for the root, 1 for the first nested part,
/// and so on. None if no part names it.
static std::optional<size_t> findPart(Operation *user, SymbolRefAttr reference, Operation *symbol,
                                      StringAttr name, SymbolTableCollection &tables) {
  size_t parts = 1 + reference.getNestedReferences().size();
  for (size_t i = 0; i < parts; ++i) {
    StringAttr part =
        i == 0 ? reference.getRootReference() : reference.getNestedReferences()[i - 1].getAttr();
    if (part.getValue() != name.getValue())
      continue;
    auto prefix =
        SymbolRefAttr::get(reference.getRootReference(), reference.getNestedReferences().take_front(i));
    // A nearer table may contain only the first names of the reference. So finds the table in which the whole
    // reference leads to a symbol, and looks up `prefix` there.
    Operation *table = searchOutwards(
        user, [&](Operation *outer) { return tables.lookupSymbolIn(outer, reference) ? outer : nullptr; });
    if ((table ? tables.lookupSymbolIn(table, prefix) : tables.lookupNearestSymbolFrom(user, prefix)) ==
        symbol)
      return i;
  }
  return std::nullopt;
}

/// Replaces each reference in the attributes of `op` by the result of the callback.
static void replaceReferences(Operation *op, dosk::function_ref<SymbolRefAttr(SymbolRefAttr)> callback) {
  NamedAttrList attributes(op->getDiscardableAttrDictionary());
  op->getName().getImpl()->populateInherentAttrs(op, attributes);
  for (NamedAttribute attribute : attributes) {
    Attribute replaced = detail::replaceAttributes(attribute.getValue(), [&](Attribute nested) -> Attribute {
      // Returning null continues the search inside the attribute. Returning a reference ends it, because the
      // nested parts of a reference have no meaning alone.
      auto reference = dyn_cast<SymbolRefAttr>(nested);
      return reference ? callback(reference) : SymbolRefAttr();
    });
    if (replaced != attribute.getValue())
      op->setAttr(attribute.getName(), replaced);
  }
}

/// Whether a reference in the attributes of `from`, or of an operation inside, passes the test. Ends at the
/// first such reference. Returns each reference to `replaceReferences` as it is, so nothing changes.
static bool anyReference(Operation *from, dosk::function_ref<bool(Operation *, SymbolRefAttr)> test) {
  bool isFound = false;
  from->walk<WalkOrder::PreOrder>([&](Operation *op) {
    replaceReferences(op, [&](SymbolRefAttr reference) {
      isFound = isFound || test(op, reference);
      return reference;
    });
    return isFound ? WalkResult::Interrupt : WalkResult::Advance;
  });
  return isFound;
}

/// Whether a use of the symbol passes the test. Ends at the first such use.
static bool anyUse(Operation *symbol, Operation *from,
                   dosk::function_ref<bool(const SymbolTable::SymbolUse &)> test) {
  StringAttr name = SymbolTable::getSymbolName(symbol);
  SymbolTableCollection tables;
  return name && anyReference(from, [&](Operation *user, SymbolRefAttr reference) {
           return findPart(user, reference, symbol, name, tables) && test({user, reference});
         });
}

SymbolTable::UseRange SymbolTable::getSymbolUses(Operation *symbol, Operation *from) {
  UseRange uses;
  anyUse(symbol, from, [&](const SymbolUse &use) {
    uses.push_back(use);
    return false;
  });
  return uses;
}

bool SymbolTable::symbolKnownUseEmpty(Operation *symbol, Operation *from) {
  return !anyUse(symbol, from, [](const SymbolUse &) { return true; });
}

bool SymbolTable::keepsMeaningIn(Operation *op, Operation *newParent, SymbolTableCollection &tables) {
  Operation *parent = op->getParentOp();
  if (parent != newParent && getSymbolName(op))
    return false;
  if (getNearestSymbolTable(parent) == getNearestSymbolTable(newParent))
    return true;
  return !anyReference(op, [&](Operation *user, SymbolRefAttr reference) {
    Operation *symbol = tables.lookupNearestSymbolFrom(user, reference);
    bool isInside = symbol && op->isAncestor(symbol);
    return !isInside && symbol != tables.lookupNearestSymbolFrom(newParent, reference);
  });
}

bool SymbolTable::keepsMeaningIn(Region &region, Operation *newParent, SymbolTableCollection &tables) {
  for (Block &block : region)
    for (Operation &op : block)
      if (!keepsMeaningIn(&op, newParent, tables))
        return false;
  return true;
}

static SymbolRefAttr renamePart(SymbolRefAttr reference, size_t part, StringAttr newName) {
  if (part == 0)
    return SymbolRefAttr::get(newName, reference.getNestedReferences());
  dosk::SmallVector<FlatSymbolRefAttr, 2> nested(reference.getNestedReferences());
  nested[part - 1] = FlatSymbolRefAttr::get(newName);
  return SymbolRefAttr::get(reference.getRootReference(), nested);
}

/// Whether a reference in `from` would refer to a wrong symbol if all references to `symbol` got the new
/// name. The table of `symbol` may already contain another symbol with the new name. Then it is right that
/// the references lead to that one.
static bool changesMeaning(Operation *symbol, StringAttr name, StringAttr newName, Operation *from,
                           SymbolTableCollection &tables) {
  Operation *home = symbol->getParentOp();
  Operation *neighbour = home ? tables.getSymbolTable(home).lookup(newName) : nullptr;
  Operation *meant = neighbour ? neighbour : symbol;
  auto findRenamed = [&](Operation *table, StringAttr part) {
    bool isNew = table == home && part.getValue() == newName.getValue();
    return isNew ? meant : tables.getSymbolTable(table).lookup(part);
  };
  return anyReference(from, [&](Operation *user, SymbolRefAttr reference) {
    std::optional<size_t> part = findPart(user, reference, symbol, name, tables);
    SymbolRefAttr renamed = part ? renamePart(reference, *part, newName) : reference;
    Operation *before = tables.lookupNearestSymbolFrom(user, reference);
    Operation *after =
        searchOutwards(user, [&](Operation *table) { return followReference(table, renamed, findRenamed); });
    return before && after != (before == symbol ? meant : before);
  });
}

LogicalResult SymbolTable::replaceAllSymbolUses(Operation *symbol, StringAttr newName, Operation *from) {
  StringAttr name = getSymbolName(symbol);
  if (!name)
    return dosk::success();
  SymbolTableCollection tables;
  if (changesMeaning(symbol, name, newName, from, tables))
    return symbol->emitError() << "symbol '" << name.getValue() << "' can't be called '" << newName.getValue()
                               << "' where that is another one";
  from->walk<WalkOrder::PreOrder>([&](Operation *user) {
    replaceReferences(user, [&](SymbolRefAttr reference) {
      std::optional<size_t> part = findPart(user, reference, symbol, name, tables);
      return part ? renamePart(reference, *part, newName) : reference;
    });
  });
  return dosk::success();
}

// Checks.

static LogicalResult verifyUniqueNames(dosk::ArrayRef<Operation *> symbols) {
  detail::PointerMap<Operation *> seen;
  for (Operation *op : symbols) {
    StringAttr name = SymbolTable::getSymbolName(op);
    if (!name)
      continue;
    auto [first, isNew] = seen.insert(withoutType(name).getAsOpaquePointer(), op);
    if (isNew)
      continue;
    InFlightDiagnostic error = op->emitOpError() << "symbol '" << name << "' is defined twice";
    error.attachNote((*first)->getLoc()) << "first defined here";
    return error;
  }
  return dosk::success();
}

/// Lets the attributes check the symbols that they refer to. Returns false if an attribute reports an error.
static bool acceptSymbols(Operation *op, dosk::ArrayRef<NamedAttribute> attributes,
                          SymbolTableCollection &tables) {
  for (NamedAttribute attribute : attributes)
    if (auto user = dyn_cast<SymbolUserAttrInterface>(attribute.getValue());
        user && failed(user.verifySymbolUses(op, tables)))
      return false;
  return true;
}

/// Lets an operation and its attributes check the symbols that they name.
static LogicalResult verifyUsesOf(Operation *op, Operation *table, SymbolTableCollection &tables) {
  if (auto user = dyn_cast<SymbolUserOpInterface>(op); user && failed(user.verifySymbolUses(tables)))
    return dosk::failure();
  if (!mayHaveAttributes(op))
    return dosk::success();
  NamedAttrList inherent;
  op->getName().getImpl()->populateInherentAttrs(op, inherent);
  if (!acceptSymbols(op, inherent, tables))
    return dosk::failure();
  // All operations in a table see the same symbols, so the check runs only once for operations with the same
  // attributes. For a few attributes, checking again is faster than finding the earlier result.
  constexpr size_t few = 16;
  dosk::ArrayRef<NamedAttribute> discardable = op->getDiscardableAttrs();
  auto test = [&] { return acceptSymbols(op, discardable, tables); };
  return dosk::success(
      discardable.size() <= few
          ? test()
          : detail::testOnce(op->getDiscardableAttrDictionary().getAsOpaquePointer(), table, test));
}

/// Checks an operation and all operations inside. Skips nested symbol tables, which have already been
/// checked.
static LogicalResult verifyUsesFrom(Operation *op, Operation *table, SymbolTableCollection &tables) {
  if (isSymbolTable(op))
    return dosk::success();
  if (failed(verifyUsesOf(op, table, tables)))
    return dosk::failure();
  if (op->getNumRegions() == 0)
    return dosk::success();
  for (Region &region : op->getRegions())
    for (Block &block : region)
      for (Operation &nested : block)
        if (failed(verifyUsesFrom(&nested, table, tables)))
          return dosk::failure();
  return dosk::success();
}

LogicalResult detail::verifySymbolTable(Operation *op) {
  std::vector<Operation *> concerned = findSymbolOperations(op);
  SymbolTableCollection tables;
  if (failed(verifyUniqueNames(concerned)) || failed(verifyUsesOf(op, op, tables)))
    return dosk::failure();
  for (Operation *nested : concerned)
    if (failed(verifyUsesFrom(nested, op, tables)))
      return dosk::failure();
  return dosk::success();
}

}  // namespace pyxo
