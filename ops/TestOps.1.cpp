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
  function("ConversionFuncOp", "conversion_func_op").ownText();
};
