#include "test-dialect/ops/Constraints.h"

// Where control may go: from block to block, into regions and out of them, and which values come along.

using namespace generator;

/// Control goes through the only region of the operation once.
static const Method runsRegionOnce = {"getSuccessorRegions",
                                      "successors.push_back(passThrough(*this, point));"};
/// Into the region again and again; only from there one gets out.
static const Method repeatsRegion = {"getSuccessorRegions", "runAgainOrLeave(*this, point, successors);"};
/// The results of the operation take what comes out of it, the arguments of its region what goes in.
static const Method takesResultsOrArguments = {"getSuccessorInputs",
                                               "return resultsOrArguments(*this, successor);"};
/// One integer may take the place of another, whatever their widths.
static const Method mixesIntegers = {"areTypesCompatible", "return areIntegersOrEqual(value, input);"};

static const Definitions controlFlow = [] {
  // Branches.
  op("TestBranchOp", "br")
      .operand("targetOperands", variadic(AnyType))
      .successor("target")
      .implements("BranchOpInterface", {"getSuccessorOperands"})
      .traits(IsTerminator);
  op("TestInternalBranchOp", "internal_br")
      .operand("successOperands", variadic(AnyType))
      .operand("errorOperands", variadic(AnyType))
      .successor("successTarget")
      .successor("errorTarget")
      .traits(AttrSizedOperandSegments)
      .implements("BranchOpInterface", {"getSuccessorOperands"})
      .traits(IsTerminator);
  op("TestProducingBranchOp", "producing_br")
      .operand("firstOperands", variadic(AnyType))
      .operand("secondOperands", variadic(AnyType))
      .result("dummy", I32)
      .successor("first")
      .successor("second")
      .traits(AttrSizedOperandSegments)
      .implements("BranchOpInterface", {"getSuccessorOperands"})
      .traits(IsTerminator);

  op("AnyCondOp", "any_cond")
      .result("results", variadic(AnyType))
      .region("region")
      .implements(
          "RegionBranchOpInterface",
          {runsRegionOnce,
           {"getSuccessorInputs", "return successor.isParent() ? ValueRange(getResults()) : ValueRange();"},
           {"getRegionInvocationBounds", "bounds.push_back({1, 1});"}})
      .traits(HasRecursiveMemoryEffects);
  // One of two regions, and then a third that they both lead to.
  op("RegionIfOp", "region_if")
      .operand("", variadic(AnyType))
      .result("results", variadic(AnyType))
      .region("thenRegion", oneBlock)
      .region("elseRegion")
      .region("joinRegion")
      .traits(SingleBlock, implicitTerminator("RegionIfYieldOp"))
      .implements("RegionBranchOpInterface", {"getSuccessorRegions",
                                              {"getEntrySuccessorOperands", "return (*this)->getOperands();"},
                                              {"getRegionInvocationBounds", "bounds.assign(3, {0, 1});"},
                                              takesResultsOrArguments})
      .traits(HasRecursiveMemoryEffects)
      .ownText();
  op("RegionIfYieldOp", "region_if_yield")
      .operand("results", variadic(AnyType))
      .noMemoryEffects()
      .implements("RegionBranchTerminatorOpInterface")
      .traits(ReturnLike, IsTerminator)
      .form("results `:` type(results) attr-dict");
  op("TestNoTerminatorOp", "switch_with_no_break")
      .operand("", Index)
      .attribute("cases", DenseI64ArrayAttr)
      .regions("caseRegions", oneBlock)
      .traits(NoTerminator)
      .implements("RegionBranchOpInterface",
                  {{"getSuccessorRegions", "// Analyses see none of its regions entered."}})
      .form("operands attr-dict custom SwitchCases(cases, caseRegions)")
      .textNeeds("op->getNumRegions() <= op.getCases().size()");

  // A loop that takes an integer round after round, and ends with a float.
  op("LoopBlockOp", "loop_block")
      .operand("initValue", I32)
      .result("loopResult", F32)
      .region("body", oneBlock)
      .implements("RegionBranchOpInterface", {{"getEntrySuccessorOperands", "return (*this)->getOperands();"},
                                              repeatsRegion,
                                              takesResultsOrArguments})
      .traits(HasRecursiveMemoryEffects)
      .form("initValue `:` function-type(initValue, loopResult) body attr-dict-with-keyword");
  op("LoopBlockTerminatorOp", "loop_block_term")
      .operand("iterValue", I32)
      .operand("exitValue", F32)
      .implements("RegionBranchTerminatorOpInterface", {"getMutableSuccessorOperands"})
      .pure()
      .traits(IsTerminator)
      .form("`iter` iterValue `exit` exitValue attr-dict");
  op("TestGraphLoopOp", "graph_loop")
      .operand("args", variadic(AnyType))
      .result("rets", variadic(AnyType))
      .region("body", oneBlock)
      .traits(SingleBlock)
      .implements("LoopLikeOpInterface", {{"getLoopRegions", "return {&getBody()};"}})
      .noMemoryEffects()
      .implements("ConditionallySpeculatable")
      .traits(RecursivelySpeculatableImplTrait)
      .implements("RegionKindInterface")
      .traits(HasOnlyGraphRegion)
      .form("args body attr-dict `:` function-type(operands, results)");

  // Regions that take values of other types than they are given.
  const Method entersWithEntries = {"getEntrySuccessorOperands", "return getEntries();"};
  op("TestRegionTypeChangerOp", "region_type_changer")
      .operand("entries", variadic(AnyType))
      .result("results", variadic(AnyType))
      .region("body", oneBlock)
      .implements("RegionBranchOpInterface", {entersWithEntries,
                                              runsRegionOnce,
                                              takesResultsOrArguments,
                                              {"areTypesCompatible", "return true;"}})
      .traits(HasRecursiveMemoryEffects)
      .form("`(` operands `)` body `:` function-type(operands, results) attr-dict");
  op("TestRegionTypesCompatOp", "region_types_compat")
      .operand("entries", variadic(AnyType))
      .result("results", variadic(AnyType))
      .region("body", oneBlock)
      .traits(implicitTerminator("TestTypesCompatYieldOp"))
      .implements("RegionBranchOpInterface",
                  {entersWithEntries, runsRegionOnce, takesResultsOrArguments, mixesIntegers})
      .traits(HasRecursiveMemoryEffects);
  op("TestLoopTypesCompatOp", "loop_types_compat")
      .operand("init_args", variadic(AnyType))
      .result("results", variadic(AnyType))
      .region("body", oneBlock)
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
      .traits(HasRecursiveMemoryEffects);
  op("TestTypesCompatYieldOp", "types_compat_yield")
      .operand("args", variadic(AnyType))
      .pure()
      .implements("RegionBranchTerminatorOpInterface")
      .traits(ReturnLike, IsTerminator)
      .form("(args^ `:` type(args))? attr-dict");

  // Stores that run a region, too.
  auto store = [](const std::string &className, const std::string &mnemonic, const Method &successors) {
    op(className, mnemonic)
        .operand("addr", memrefOf(AnyType))
        .attribute("store_before_region", BoolAttr)
        .region("body")
        .traits(SingleBlock)
        .implements("RegionBranchOpInterface", {successors, takesResultsOrArguments})
        .effect("Write", "addr")
        .form("addr attr-dict-with-keyword regions `:` type(addr)");
  };
  store("TestStoreWithARegion", "store_with_a_region", runsRegionOnce);
  store("TestStoreWithALoopRegion", "store_with_a_loop_region",
        {"getSuccessorRegions",
         "successors.append({RegionSuccessor(&getBody()), RegionSuccessor::parent()});"});
  op("TestStoreWithARegionTerminator", "store_with_a_region_terminator")
      .implements("RegionBranchTerminatorOpInterface")
      .traits(ReturnLike, IsTerminator)
      .noMemoryEffects()
      .form("attr-dict");

  // The ends of regions, whatever operation these belong to.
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
  op("TestCrashingReturnOp", "crashing_return")
      .operand("args", variadic(AnyType))
      .attribute("valid", optional(UnitAttr))
      .implements("RegionBranchTerminatorOpInterface", {"getMutableSuccessorOperands"})
      .traits(IsTerminator)
      .verifier()
      .form("(args^ `:` type(args))? attr-dict");
  op("RegionYieldOp", "region_yield")
      .operand("value", AnyType)
      .pure()
      .implements("RegionBranchTerminatorOpInterface")
      .traits(ReturnLike, IsTerminator)
      .builder("", "state.addOperands(Value());")
      .form("value `:` type(value) attr-dict");
  op("TerminatorOp", "finish").traits(IsTerminator);
};
