/*
 * Reads and prints a function through the shared helpers for function operations, and checks that
 * a call refers to a function. The check needs the symbol tables, since the callee is stored as a
 * name and not as a pointer.
 */
#include "test-dialect/ops/Calls.h"

#include "pyxo/interfaces/FunctionOpInterface.h"
#include "pyxo/ir/SymbolTable.h"
#include "pyxo/text/FunctionParser.h"
#include "pyxo/text/FunctionPrinter.h"

// Functions and calls.

using namespace pyxo;

namespace test {

dosk::ParseResult ConversionFuncOp::parse(OpAsmParser &parser, OperationState &state) {
  // Ignores the variadic flag and the error text, because the call below forbids variadic
  // functions and a function type can be built from the two lists alone.
  auto buildType = [&](auto arguments, auto results, bool, std::string &) -> Type {
    return FunctionType::get(parser.getContext(), arguments, results);
  };
  Builder builder = parser.getBuilder();
  return function_interface_impl::parseFunctionOp(
      parser, state, /*allowVariadic=*/false, builder.getStringAttr("function_type"), buildType,
      builder.getStringAttr("arg_attrs"), builder.getStringAttr("res_attrs"));
}

void ConversionFuncOp::print(OpAsmPrinter &printer) {
  function_interface_impl::printFunctionOp(printer, cast<FunctionOpInterface>(*this));
}

dosk::LogicalResult TestCallOp::verifySymbolUses(SymbolTableCollection &symbolTables) {
  // A nested reference such as @a::@b isn't a FlatSymbolRefAttr, so it ends in the error about the
  // missing callee.
  auto callee = dyn_cast<FlatSymbolRefAttr>(getOperation()->getAttr("callee"));
  if (!callee)
    return emitOpError("requires a 'callee' symbol reference attribute");
  if (!isa<FunctionOpInterface>(symbolTables.lookupNearestSymbolFrom(*this, callee)))
    return emitOpError() << "'" << callee.getValue() << "' does not reference a valid function";
  return dosk::success();
}

}  // namespace test
