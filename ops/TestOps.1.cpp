#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("ConversionCallOp", "conversion_call_op")
      .operand("arg_operands", variadic(AnyType))
      .attribute("callee", SymbolRefAttr)
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .result("", variadic(AnyType))
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallOpInterface");
  op("ConversionFuncOp", "conversion_func_op")
      .attribute("sym_name", SymbolNameAttr)
      .attribute("function_type", typeAttrOf(FunctionType))
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .attribute("sym_visibility", optional(StringAttr))
      .region("body")
      .implements("SymbolOpInterface")
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallableOpInterface",
                  {{"getCallableRegion", "return getBody().empty() ? nullptr : &getBody();"},
                   {"getArgumentTypes", "return getFunctionType().getInputs();"},
                   {"getResultTypes", "return getFunctionType().getResults();"}})
      .implements("FunctionOpInterface",
                  {{"cloneTypeWith", "return Builder(getContext()).getFunctionType(inputs, results);"}})
      .ownText();
};
