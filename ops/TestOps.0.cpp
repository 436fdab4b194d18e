#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("CallWithSegmentsOp", "call_with_segments")
      .attribute("callee", FlatSymbolRefAttr)
      .operand("prefix", variadic(AnyType))
      .operand("args", variadic(AnyType))
      .operand("suffix", variadic(AnyType))
      .traits(AttrSizedOperandSegments)
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallOpInterface", {{"getArgOperands", "return getArgs();"},
                                      {"getArgOperandsMutable", "return getArgsMutable();"}})
      .form("callee `(` prefix `:` type(prefix) `)` `(` args `:` type(args) `)` "
            "`(` suffix `:` type(suffix) `)` attr-dict");
};
