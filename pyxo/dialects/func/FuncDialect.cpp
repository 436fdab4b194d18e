#include "pyxo/dialects/func/FuncDialect.h"

#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/text/FunctionParser.h"
#include "pyxo/text/FunctionPrinter.h"

PYXO_DEFINE_EXPLICIT_TYPE_ID(pyxo::func::FuncDialect)

namespace pyxo::func {

FuncDialect::FuncDialect(PYXOContext *context) : Dialect(getDialectNamespace(), context, TypeID::get<FuncDialect>()) {
  registerOperations(this);
}

dosk::ParseResult FuncOp::parse(OpAsmParser &parser, OperationState &state) {
  Builder builder = parser.getBuilder();
  auto buildType = [&](dosk::ArrayRef<Type> arguments, dosk::ArrayRef<Type> results, bool, std::string &) -> Type {
    return builder.getFunctionType(TypeRange(arguments), TypeRange(results));
  };
  return function_interface_impl::parseFunctionOp(parser, state, /*allowVariadic=*/false,
                                                  builder.getStringAttr("function_type"), buildType,
                                                  builder.getStringAttr("arg_attrs"), builder.getStringAttr("res_attrs"));
}

void FuncOp::print(OpAsmPrinter &printer) {
  function_interface_impl::printFunctionOp(printer, cast<FunctionOpInterface>(*this), /*isVariadic=*/false,
                                           "function_type", StringAttr::get(getContext(), "arg_attrs"),
                                           StringAttr::get(getContext(), "res_attrs"));
}

}  // namespace pyxo::func
