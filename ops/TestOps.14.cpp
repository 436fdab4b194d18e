#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  // Locations, and what patterns make at those of others.
  op("TestLocationAttrOp", "op_with_loc_attr").attribute("loc_attr", LocationAttr).form("loc_attr attr-dict");
  chainLink("TestLocationSrcOp", "loc_src", 1);
  op("TestLocationDstOp", "loc_dst")
      .operand("input", I32)
      .result("output", I32)
      .traits(SameOperandsAndResultType);
  op("TestLocationSrcNoResOp", "loc_src_no_res").operand("", I32);
  op("TestLocationDstNoResOp", "loc_dst_no_res").operand("", I32);

  op("TestLoopTypesCompatOp", "loop_types_compat")
      .operand("init_args", variadic(AnyType))
      .result("results", variadic(AnyType))
      .region("body", RegionConstraint{"region with 1 blocks", 1})
      .traits(implicitTerminator("TestTypesCompatYieldOp"))
      .implements("LoopLikeOpInterface", {{"getLoopRegions", "return {&getBody()};"},
                                          {"getInitsMutable", "return getInitArgsMutable();"},
                                          {"getLoopResults", "return getResults();"},
                                          "getRegionIterArgs",
                                          "getYieldedValuesMutable"})
      .implements("RegionBranchOpInterface", {{"getEntrySuccessorOperands", "return getInitArgs();"},
                                              repeatsRegion,
                                              takesResultsOrArguments,
                                              mixesIntegers})
      .traits(HasRecursiveMemoryEffects)
      .includeInSource("dialect/RegionBranches.h");
  op("TestMergeBlocksOp", "merge_blocks").result("result", variadic(AnyType)).region("body");
  op("TestMultiSlotAlloca", "multi_slot_alloca")
      .result("results", variadic(memrefOf(I32)))
      .implements(
          "PromotableAllocationOpInterface",
          {"getPromotableSlots", "getDefaultValue", {"handleBlockArgument", "return;"}, "handlePromotionComplete"})
      .implements("DestructurableAllocationOpInterface",
                  {"getDestructurableSlots", "destructure", "handleDestructuringComplete"})
      .form("attr-dict `:` function-type(operands, results)");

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
