#include "test-dialect/ops/Constraints.h"

// Control flow between blocks and regions, and the values that are passed along.

using namespace generator;

/// Control enters the operation's only region once.
static const Method runsRegionOnce = {"getSuccessorRegions",
                                      "successors.push_back(passThrough(*this, point));"};
/// Control enters the region. At the end of the region, control enters it again or returns to the operation.
static const Method repeatsRegion = {"getSuccessorRegions", "runAgainOrLeave(*this, point, successors);"};
/// Values that enter the region become its arguments; values that leave it become the results of the
/// operation.
static const Method takesResultsOrArguments = {"getSuccessorInputs",
                                               "return resultsOrArguments(*this, successor);"};
/// Integers of different widths are compatible.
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
  // Runs one of two regions, and then the third.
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
                  {{"getSuccessorRegions", "// For analyses, control enters none of the regions."}})
      .form("operands attr-dict custom SwitchCases(cases, caseRegions)")
      .textNeeds("op->getNumRegions() <= op.getCases().size()");

  // A loop that passes an integer from one iteration to the next, and results in a float.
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

  // Regions whose arguments have other types than the values that are passed to them.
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

  // Operations that store to memory and also run a region.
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

  // Terminators of regions, for any parent operation.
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
