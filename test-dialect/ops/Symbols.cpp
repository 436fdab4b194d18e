/*
 * Describes operations that define a symbol through `sym_name`, and operations whose region is a
 * symbol table in which such names are looked up. The tables differ in whether a terminator is
 * implied and whether the region may use outer values.
 */
#include "test-dialect/ops/Constraints.h"

// Symbols, which other operations refer to by name, and symbol tables.

using namespace generator;

static const Definitions symbols = [] {
  // Without `sym_visibility` the symbol counts as public.
  op("SymbolOp", "symbol")
      .attribute("sym_name", StringAttr)
      .attribute("sym_visibility", optional(StringAttr))
      .noMemoryEffects()
      .implements("SymbolOpInterface");
  // Visibility is fixed in code, not stored: reading gives private, and setting it only emits an
  // error.
  op("OverriddenSymbolVisibilityOp", "overridden_symbol_visibility")
      .attribute("sym_name", StringAttr)
      .implements("SymbolOpInterface", {{"getVisibility", "return SymbolTable::Visibility::Private;"},
                                        {"setVisibility",
                                         "emitOpError(\"cannot change visibility of symbol to \") << "
                                         "stringifyVisibility(visibility);"}});
  // Never valid: a symbol must not have results.
  op("SymbolWithResultOp", "symbol_with_result")
      .attribute("sym_name", StringAttr)
      .attribute("sym_visibility", optional(StringAttr))
      .result("result", AnyType)
      .implements("SymbolOpInterface");

  // The terminator may be left out of the text, because the trait adds it.
  op("SymbolScopeOp", "symbol_scope")
      .region("region", oneBlock)
      .traits(implicitTerminator("TerminatorOp"), SymbolTable);
  // Isolation keeps the region from using values defined outside it.
  op("SymbolScopeIsolatedOp", "symbol_scope_isolated")
      .region("region", oneBlock)
      .traits(implicitTerminator("TerminatorOp"), IsIsolatedFromAbove, SymbolTable);
  // Here no terminator is added.
  op("SymbolTableRegionOp", "symbol_table_region").region("region", oneBlock).traits(SymbolTable);
};
