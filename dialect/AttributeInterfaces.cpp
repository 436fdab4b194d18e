/*
 * Lets an attribute check that the symbol it names exists, looked up from the operation passed in,
 * which also carries the error.
 */
#include "attributes/Interfaces.h"
#include "pyxo/interfaces/SymbolOpInterface.h"
#include "pyxo/ir/Operation.h"
#include "pyxo/ir/SymbolTable.h"

// What attributes that name a symbol ask of it.

using namespace pyxo;

namespace test {

dosk::LogicalResult TestSymbolRefAttr::verifySymbolUses(Operation *op,
                                                        SymbolTableCollection &symbolTables) const {
  Operation *symbol = symbolTables.lookupNearestSymbolFrom(op, getSymbol());
  // Null comes first, as the other tests read the symbol.
  if (symbol && isa<SymbolOpInterface>(symbol) && symbol->hasAttr("sym_name"))
    return dosk::success();
  return op->emitOpError() << "TestSymbolRefAttr::verifySymbolUses: '" << getSymbol()
                           << "' does not reference a valid symbol";
}

}  // namespace test
