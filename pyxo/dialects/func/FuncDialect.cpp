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
  auto buildType = [&](auto arguments, auto results, bool, std::string &) -> Type {
    return FunctionType::get(parser.getContext(), arguments, results);
  };
  function_interface_impl::FunctionHead head;
  if (function_interface_impl::parseFunctionOp(parser, state, /*allowVariadic=*/false, buildType, head))
    return dosk::failure();
  state.getOrAddProperties<Properties>() = {.arg_attrs = head.argumentAttributes,
                                            .function_type = head.type,
                                            .res_attrs = head.resultAttributes,
                                            .sym_name = head.name,
                                            .sym_visibility = head.visibility};
  return dosk::success();
}

void FuncOp::print(OpAsmPrinter &printer) {
  function_interface_impl::printFunctionOp(printer, cast<FunctionOpInterface>(*this));
}

}  // namespace pyxo::func
