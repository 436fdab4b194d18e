#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("TestInvalidOp", "invalid").operand("", variadic(AnyType)).traits(IsTerminator);
  op("TestLargeCommutativeOp", "op_large_commutative")
      .operand("", I32)
      .operand("", I32)
      .operand("", I32)
      .operand("", I32)
      .operand("", I32)
      .operand("", I32)
      .operand("", I32)
      .result("result", I32)
      .traits(IsCommutative);

  auto involution = [](std::string className, std::string name) -> OperationDefinition & {
    return op(std::move(className), std::move(name))
        .operand("operand", I32)
        .result("result", I32)
        .traits(SameOperandsAndResultType)
        .noMemoryEffects()
        .traits(IsInvolution);
  };
  involution("TestInvolutionTraitFailingOperationFolderOp", "op_involution_trait_failing_operation_fold")
      .folder();
  involution("TestInvolutionTraitNoOperationFolderOp", "op_involution_trait_no_operation_fold");
  involution("TestInvolutionTraitSuccesfulOperationFolderOp", "op_involution_trait_succesful_operation_fold")
      .folder();
};
