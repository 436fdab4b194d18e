#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  withBounds(op("TestReflectBoundsOp", "reflect_bounds").operand("value", IntegerOrIndexOrVectorOfThem),
             optional(AnyIntegerAttr))
      .result("result", IntegerOrIndexOrVectorOfThem)
      .implements("InferIntRangeInterface", {"inferResultRanges"})
      .sameTypes({"value", "result"})
      .form("attr-dict value `:` type(result)");

  op("TestReturnOp", "return")
      .operand("operands", variadic(AnyType))
      .pure()
      .implements("RegionBranchTerminatorOpInterface")
      .traits(ReturnLike, IsTerminator)
      .builder("", "build(builder, state, ValueRange());");
  op("TestReturnWithIgnoredValueOp", "return_with_ignored_value")
      .operand("values", variadic(AnyType))
      .operand("ignored", AnyType)
      .pure()
      .implements("RegionBranchTerminatorOpInterface",
                  {{"getMutableSuccessorOperands", "return getValuesMutable();"}})
      .traits(ReturnLike, IsTerminator);
};
