#pragma once

#include <unordered_map>
#include <vector>

#include "pyxo/ir/OpHandle.h"
#include "pyxo/ir/PointerMap.h"

namespace pyxo {

class SymbolTableCollection;

/// Operations that can be found by name. A symbol is an operation with an attribute for its name, and
/// optionally one for its visibility. An operation with the symbol-table trait has its own names: the symbols
/// in its regions can have the same names as symbols outside.
class PYXO_EXPORT SymbolTable {
public:
  /// Where a symbol may be used.
  enum class Visibility {
    /// Everywhere.
    Public,
    /// Only inside its symbol table.
    Private,
    /// Inside its symbol table, and also outside, wherever this table itself may be used.
    Nested,
  };

  /// A reference to a symbol, and the operation that has this reference in its attributes.
  struct SymbolUse {
    Operation *user;
    SymbolRefAttr reference;
  };
  using UseRange = std::vector<SymbolUse>;

  /// Collects the current names in an operation with the symbol-table trait.
  explicit SymbolTable(Operation *table);
  /// The symbol with this name, or null.
  Operation *lookup(StringAttr name) const;

  static dosk::StringRef getSymbolAttrName() { return "sym_name"; }
  static dosk::StringRef getVisibilityAttrName() { return "sym_visibility"; }

  // Name and visibility of a symbol.

  /// Null if the operation has no name.
  static StringAttr getSymbolName(Operation *symbol);
  /// Public if the operation has no visibility attribute.
  static Visibility getSymbolVisibility(Operation *symbol);
  static void setSymbolVisibility(Operation *symbol, Visibility visibility);

  // Lookup. A reference with nested parts first names the symbol tables in which the symbol is nested.

  /// The innermost symbol table around an operation, or the operation itself if it is one. Null if there is
  /// none.
  static Operation *getNearestSymbolTable(Operation *from);
  static Operation *lookupSymbolIn(Operation *table, StringAttr name);
  static Operation *lookupSymbolIn(Operation *table, SymbolRefAttr reference);
  /// Searches the innermost symbol table first, then the tables around it.
  static Operation *lookupNearestSymbolFrom(Operation *from, SymbolRefAttr reference);

  // Uses in the attributes of `from` and of all operations inside. A use may be nested in an attribute at any
  // depth.

  static UseRange getSymbolUses(Operation *symbol, Operation *from);
  static bool symbolKnownUseEmpty(Operation *symbol, Operation *from);
  /// Whether all symbol references in `op` would keep their meaning if `op` or a copy was directly in a
  /// region of `newParent`. Also false if `op` is a symbol itself and is not in `newParent` yet.
  static bool keepsMeaningIn(Operation *op, Operation *newParent, SymbolTableCollection &tables);
  /// Whether `keepsMeaningIn` is true for every operation directly in the region.
  static bool keepsMeaningIn(Region &region, Operation *newParent, SymbolTableCollection &tables);
  /// Changes the name in all uses, but not in the symbol itself. If another symbol in the same table already
  /// has the new name, the uses then refer to that one. If a reference would change its meaning in any other
  /// way, fails without changing anything.
  static dosk::LogicalResult replaceAllSymbolUses(Operation *symbol, StringAttr newName, Operation *from);

private:
  detail::PointerMap<Operation *> symbols;
};

/// "public", "private" or "nested".
PYXO_EXPORT dosk::StringRef stringifyVisibility(SymbolTable::Visibility visibility);

/// Builds each symbol table once, for many lookups. Valid until a symbol is added, erased or renamed.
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

/// Checks the visibility of a symbol.
PYXO_EXPORT dosk::LogicalResult verifySymbol(Operation *op);
/// Checks that all names are unique. Also lets operations and attributes check the symbols that they use.
PYXO_EXPORT dosk::LogicalResult verifySymbolTable(Operation *op);

}  // namespace detail

namespace OpTrait {

/// The operation is a symbol table: its regions have their own symbol names.
template <class Concrete>
class SymbolTable : public TraitBase<Concrete, SymbolTable> {
public:
  static dosk::LogicalResult verifyRegionTrait(Operation *op) { return pyxo::detail::verifySymbolTable(op); }
};

}  // namespace OpTrait

}  // namespace pyxo
