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
  // Without operands, the results can have different types.
  op("CountAndSumOp", "count_and_sum")
      .operand("numbers", variadic(AnyType))
      .result("count", I32)
      .result("sum", AnyType)
      .traits(SameOperandsAndResultType)
      .form("numbers attr-dict `:` type(sum)");
};
