#include "test-dialect/ops/Constraints.h"

// Regions: how many there are, what they hold, and what they see of what stands around them.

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

  // The order of operations means something, or nothing.
  op("SSACFGRegionOp", "ssacfg_region")
      .operand("", variadic(AnyType))
      .result("", variadic(AnyType))
      .regions()
      .implements("RegionKindInterface", {{"getRegionKind", "return RegionKind::SSACFG;"}});
  op("GraphRegionOp", "graph_region")
      .region("region")
      .implements("RegionKindInterface", {{"getRegionKind", "return RegionKind::Graph;"}})
      .form("attr-dict-with-keyword region");

  // Blocks that end in a terminator, be it one that text leaves out, or without one.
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

  // Regions that see nothing of what stands around them.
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

  // Regions that end the scope of symbols of affine maps, or of memory on the stack.
  op("AffineScopeOp", "affine_scope").region("region", oneBlock).traits(AffineScope).ownText();
  op("AllocaScopeRegionOp", "alloca_scope_region")
      .region("region")
      .traits(AutomaticAllocationScope)
      .form("attr-dict-with-keyword region");
};
