#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  needsDevice("TestNVVMRequiresSMArchCondOp", "90a", {903});
  needsDevice("TestNVVMRequiresSMArchOrFamilyCondOp", "90a_or_sm_100f", {903, 1002});
  needsDevice("TestNVVMRequiresSMFamilyCondHigherOp", "103f", {1032});

  // Loop nests whose work is a region, and others of the same kind without one.
  auto structured = [](const std::string &className, const std::string &mnemonic) -> OperationDefinition & {
    return op(className, mnemonic)
        .operand("inputs", variadic(AnyType))
        .operand("outputs", variadic(AnyType))
        .result("results", variadic(AnyType))
        .region("region")
        .traits(AttrSizedOperandSegments, SingleBlock)
        .implements("DestinationStyleOpInterface", {{"getDpsInitsMutable", "return getOutputsMutable();"}})
        .implements("IndexingMapOpInterface", {{"getIndexingMaps", "return findIndexingMaps(*this);"}})
        .implements("LinalgOp", {{"getIteratorTypesArray", "return findIteratorTypes(*this);"},
                                 {"getRegionBuilder", "return regionBuilder;"},
                                 {"getLibraryCallName", "return {};"},
                                 {"hasIndexSemantics", "return false;"}})
        .members(
            "static void regionBuilder(pyxo::ImplicitLocOpBuilder &builder, pyxo::Block &block, "
            "dosk::ArrayRef<pyxo::NamedAttribute>, pyxo::EmitErrorFn) { "
            "yieldLastArgument(builder, block); }")
        .include("dialect/StructuredOperations.h")
        .form(
            "attr-dict (`ins` `(` inputs^ `:` type(inputs) `)`)? `outs` `(` outputs `:` type(outputs) `)` "
            "region (`->` type(results)^)?");
  };
  structured("TestLinalgConvOp", "linalg_conv_op").implements("ConvolutionOpInterface");
  structured("TestLinalgFillOp", "linalg_fill_op").implements("FillOpInterface");
  op("TestLinalgConvOpNotLinalgOp", "conv_op_not_linalg_op")
      .operand("", AnyType)
      .operand("", AnyType)
      .operand("", AnyType)
      .result("", rankedTensorOf(AnyType))
      .implements("ConvolutionOpInterface");
  op("TestLinalgFillOpNotLinalgOp", "fill_op_not_linalg_op")
      .operand("", AnyType)
      .operand("", AnyType)
      .result("", rankedTensorOf(AnyType))
      .implements("FillOpInterface");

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
      .implements("PromotableAllocationOpInterface", {"getPromotableSlots",
                                                      "getDefaultValue",
                                                      {"handleBlockArgument", "return;"},
                                                      "handlePromotionComplete"})
      .implements("DestructurableAllocationOpInterface",
                  {"getDestructurableSlots", "destructure", "handleDestructuringComplete"})
      .form("attr-dict `:` function-type(operands, results)");

  op("TestInvalidOp", "invalid").operand("", variadic(AnyType)).traits(IsTerminator);
  chainLink("TestLargeCommutativeOp", "op_large_commutative", 7, "result").traits(IsCommutative);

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
