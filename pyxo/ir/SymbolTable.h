#pragma once

#include <unordered_map>
#include <vector>

#include "pyxo/ir/OpHandle.h"
#include "pyxo/ir/PointerMap.h"

namespace pyxo {

class SymbolTableCollection;

/// Operations that are known by name. A symbol carries its name, and perhaps a visibility, as attributes; an
/// operation with the symbol-table trait keeps the names in its regions apart from those outside.
class PYXO_EXPORT SymbolTable {
public:
  /// From where a symbol may be used.
  enum class Visibility {
    /// From anywhere.
    Public,
    /// From inside its table only.
    Private,
    /// From inside the tables around its own that are visible themselves.
    Nested,
  };

  /// A reference to a symbol, and the operation whose attributes hold it.
  struct SymbolUse {
    Operation *user;
    SymbolRefAttr reference;
  };
  using UseRange = std::vector<SymbolUse>;

  /// The names in an operation with the trait, as they are now.
  explicit SymbolTable(Operation *table);
  /// The symbol of a name, or null.
  Operation *lookup(StringAttr name) const;

  static dosk::StringRef getSymbolAttrName() { return "sym_name"; }
  static dosk::StringRef getVisibilityAttrName() { return "sym_visibility"; }

  // Of one symbol.

  /// Null for an operation without a name.
  static StringAttr getSymbolName(Operation *symbol);
  /// Public unless the operation says something else.
  static Visibility getSymbolVisibility(Operation *symbol);
  static void setSymbolVisibility(Operation *symbol, Visibility visibility);

  // Look-up. A reference with nested parts leads through the tables that it names.

  /// The operation itself or the closest one around it that is a table, or null.
  static Operation *getNearestSymbolTable(Operation *from);
  static Operation *lookupSymbolIn(Operation *table, StringAttr name);
  static Operation *lookupSymbolIn(Operation *table, SymbolRefAttr reference);
  /// Searches the nearest table, then those around it.
  static Operation *lookupNearestSymbolFrom(Operation *from, SymbolRefAttr reference);

  // Uses in the attributes of `from` and of everything in it, wherever in an attribute they are.

  static UseRange getSymbolUses(Operation *symbol, Operation *from);
  static bool symbolKnownUseEmpty(Operation *symbol, Operation *from) {
    return getSymbolUses(symbol, from).empty();
  }
  /// Whether the names that `op` uses would mean the same if it, or a copy of it, stood directly in a region
  /// of `holder`. One that has a name itself belongs where it is.
  static bool keepsMeaningIn(Operation *op, Operation *holder, SymbolTableCollection &tables);
  /// Lets the uses have another name; the symbol itself keeps its own. Fails, having changed nothing, where a
  /// use would then mean another symbol.
  static dosk::LogicalResult replaceAllSymbolUses(Operation *symbol, StringAttr newName, Operation *from);

private:
  detail::PointerMap<Operation *> symbols;
};

/// "public", "private" or "nested".
PYXO_EXPORT dosk::StringRef stringifyVisibility(SymbolTable::Visibility visibility);

/// Symbol tables that are built once and then asked many times. Good as long as no symbol comes, goes or
/// changes its name.
class PYXO_EXPORT SymbolTableCollection {
public:
  SymbolTable &getSymbolTable(Operation *table);
  Operation *lookupSymbolIn(Operation *table, SymbolRefAttr reference);
  Operation *lookupNearestSymbolFrom(Operation *from, SymbolRefAttr reference);
  template <class OpT>
  OpT lookupNearestSymbolFrom(Operation *from, SymbolRefAttr reference) {
    return dyn_cast<OpT>(lookupNearestSymbolFrom(from, reference));
  }

private:
  std::unordered_map<Operation *, SymbolTable> tables;
};

namespace detail {

/// Judges what a symbol says of itself.
PYXO_EXPORT dosk::LogicalResult verifySymbol(Operation *op);
/// Names must be unique, and whoever uses a symbol may judge it.
PYXO_EXPORT dosk::LogicalResult verifySymbolTable(Operation *op);

}  // namespace detail

namespace OpTrait {

/// Its regions have symbol names of their own.
template <class Concrete>
class SymbolTable : public TraitBase<Concrete, SymbolTable> {
public:
  static dosk::LogicalResult verifyRegionTrait(Operation *op) { return pyxo::detail::verifySymbolTable(op); }
};

}  // namespace OpTrait

}  // namespace pyxo
