#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  function("FuncOp", "func")
      .traits(AffineScope, IsIsolatedFromAbove)
      .ownText()
      .members("bool isDeclaration() { return getBody().empty(); }")
      .builder("dosk::StringRef name, pyxo::FunctionType type",
               "build(builder, state, builder.getStringAttr(name), TypeAttr::get(type), {}, {}, {});");

  op("CallOp", "call")
      .attribute("callee", FlatSymbolRefAttr)
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .operand("arg_operands", variadic(AnyType))
      .result("results", variadic(AnyType))
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallOpInterface")
      .form("callee `(` arg_operands `)` attr-dict `:` function-type(arg_operands, results)");
};
