#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("TestReturnOp", "return")
      .operand("operands", variadic(AnyType))
      .traits(AlwaysSpeculatableImplTrait)
      .noMemoryEffects()
      .implements("RegionBranchTerminatorOpInterface")
      .traits(ReturnLike, IsTerminator)
      .builder("", "build(builder, state, ValueRange());");
  op("TestReturnWithIgnoredValueOp", "return_with_ignored_value")
      .operand("values", variadic(AnyType))
      .operand("ignored", AnyType)
      .traits(AlwaysSpeculatableImplTrait)
      .noMemoryEffects()
      .implements("RegionBranchTerminatorOpInterface",
                  {{"getMutableSuccessorOperands", "return getValuesMutable();"}})
      .traits(ReturnLike, IsTerminator);
};
