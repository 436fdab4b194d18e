#include "generator/Definitions.h"

using namespace generator;

static const Definitions traits = [] {
  // The header of this trait is only included because the definition uses the trait.
  op("Names", "names").region("body").traits(SymbolTable, NoTerminator).form("body attr-dict");
  // The type of the result is known even if there are no operands.
  op("SumOp", "sum")
      .operand("numbers", variadic(I32))
      .result("sum", I32)
      .traits(SameOperandsAndResultType)
      .form("numbers attr-dict");
};
