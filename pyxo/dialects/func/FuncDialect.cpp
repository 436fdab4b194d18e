#include "pyxo/dialects/func/FuncDialect.h"

#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/dialects/func/Operations.h"
#include "pyxo/interfaces/DialectInlinerInterface.h"
#include "pyxo/text/FunctionParser.h"
#include "pyxo/text/FunctionPrinter.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::func::FuncDialect)

namespace pyxo::func {

FuncDialect::FuncDialect(PYXOContext *context)
    : Dialect(getDialectNamespace(), context, TypeID::get<FuncDialect>()) {
  registerOperations(this);
  addInterfaces<UnrestrictedInlinerInterface>();
}

dosk::ParseResult FuncOp::parse(OpAsmParser &parser, OperationState &state) {
  return function_interface_impl::parseFunctionOp(parser, state);
}

void FuncOp::print(OpAsmPrinter &printer) {
  function_interface_impl::printFunctionOp(printer, cast<FunctionOpInterface>(*this));
}

}  // namespace pyxo::func
