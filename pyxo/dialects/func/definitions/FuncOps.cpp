#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("FuncOp", "func")
      .attribute("sym_name", SymbolNameAttr)
      .attribute("function_type", typeAttrOf(FunctionType))
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .attribute("sym_visibility", optional(StringAttr))
      .region("body")
      .traits(AffineScope, IsIsolatedFromAbove)
      .implements("SymbolOpInterface", {{"isDeclaration", "return getBody().empty();"}})
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallableOpInterface",
                  {{"getCallableRegion", "return getBody().empty() ? nullptr : &getBody();"},
                   {"getArgumentTypes", "return getFunctionType().getInputs();"},
                   {"getResultTypes", "return getFunctionType().getResults();"}})
      .implements("FunctionOpInterface",
                  {{"cloneTypeWith", "return Builder(getContext()).getFunctionType(inputs, results);"}})
      .ownText()
      .builder("dosk::StringRef name, pyxo::FunctionType type",
               "build(builder, state, builder.getStringAttr(name), TypeAttr::get(type), {}, {}, {});");

  op("CallOp", "call")
      .attribute("callee", FlatSymbolRefAttr)
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .operand("arguments", variadic(AnyType))
      .result("results", variadic(AnyType))
      .form("callee `(` arguments `)` attr-dict `:` function-type(arguments, results)");
};
