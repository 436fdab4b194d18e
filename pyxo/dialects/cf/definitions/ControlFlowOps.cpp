#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("BranchOp", "br")
      .operand("dest_operands", variadic(AnyType))
      .successor("dest")
      .traits(IsTerminator)
      .implements("BranchOpInterface",
                  {{"getSuccessorOperands", "return SuccessorOperands(getDestOperandsMutable());"}})
      .noMemoryEffects();
};
