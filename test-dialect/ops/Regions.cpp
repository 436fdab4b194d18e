#include "test-dialect/ops/Constraints.h"

// Regions: their number, their content, and the values that are visible in them.

using namespace generator;

static const Definitions regions = [] {
  op("OneRegionOp", "one_region_op").region("body");
  op("OneRegionWithOperandsOp", "one_region_with_operands_op")
      .operand("operands", variadic(AnyType))
      .region("body");
  op("TwoRegionOp", "two_region_op").region().region();
  op("SizedRegionOp", "sized_region_op")
      .region("my_region", RegionConstraint{"region with 2 blocks", 2})
      .region("", oneBlock);

  // Regions in which the order of operations matters, and graph regions, in which it doesn't.
  op("SSACFGRegionOp", "ssacfg_region")
      .operand("", variadic(AnyType))
      .result("", variadic(AnyType))
      .regions()
      .implements("RegionKindInterface", {{"getRegionKind", "return RegionKind::SSACFG;"}});
  op("GraphRegionOp", "graph_region")
      .region("region")
      .implements("RegionKindInterface", {{"getRegionKind", "return RegionKind::Graph;"}})
      .form("attr-dict-with-keyword region");

  // Blocks with an implicit terminator, and blocks without a terminator.
  op("SingleBlockImplicitTerminatorOp", "SingleBlockImplicitTerminator")
      .region("region", oneBlock)
      .traits(SingleBlock, implicitTerminator("TerminatorOp"));
  op("SingleNoTerminatorOp", "single_no_terminator_op")
      .region("my_region", oneBlock)
      .traits(NoTerminator, SingleBlock)
      .implements("RegionKindInterface")
      .traits(HasOnlyGraphRegion)
      .form("attr-dict `:` my_region");
  op("SingleNoTerminatorCustomAsmOp", "single_no_terminator_custom_asm_op")
      .region("", oneBlock)
      .traits(SingleBlock, NoTerminator)
      .ownText();
  op("VariadicNoTerminatorOp", "variadic_no_terminator_op")
      .regions("my_regions", oneBlock)
      .traits(NoTerminator, SingleBlock)
      .implements("RegionKindInterface")
      .traits(HasOnlyGraphRegion)
      .form("attr-dict `:` my_regions");

  // Isolated regions: values from outside can't be used inside.
  op("IsolatedRegionOp", "isolated_region")
      .operand("input", Index)
      .region("region", oneBlock)
      .traits(IsIsolatedFromAbove)
      .ownText()
      .textNeeds("op.getRegion().getNumArguments() == 1 && haveIndexArguments(op.getRegion())");
  op("IsolatedRegionsOp", "isolated_regions")
      .regions("regions")
      .traits(IsIsolatedFromAbove)
      .form("attr-dict-with-keyword regions");
  op("IsolatedOneRegionOp", "isolated_one_region_op")
      .operand("operands", variadic(AnyType))
      .result("results", variadic(AnyType))
      .region("region")
      .traits(IsIsolatedFromAbove)
      .form("attr-dict-with-keyword operands region `:` type(operands) `->` type(results)");
  op("IsolatedGraphRegionOp", "isolated_graph_region")
      .region("region")
      .implements("RegionKindInterface", {{"getRegionKind", "return RegionKind::Graph;"}})
      .traits(IsIsolatedFromAbove)
      .form("attr-dict-with-keyword region");

  // Regions that are a scope for affine symbols, or for stack allocations.
  op("AffineScopeOp", "affine_scope").region("region", oneBlock).traits(AffineScope).ownText();
  op("AllocaScopeRegionOp", "alloca_scope_region")
      .region("region")
      .traits(AutomaticAllocationScope)
      .form("attr-dict-with-keyword region");
};
