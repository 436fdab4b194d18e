#include "generator/Definitions.h"

using namespace generator;

static const Definitions regionSyntax = [] {
  op("FormatRegionAOp", "format_region_a_op").region("region").form("regions attr-dict");
  op("FormatRegionBOp", "format_region_b_op").region("region").form("region attr-dict");
  op("FormatRegionCOp", "format_region_c_op").region("region").form("(`region` region^)? attr-dict");

  op("FormatVariadicRegionAOp", "format_variadic_region_a_op").regions("regions").form("regions attr-dict");
  op("FormatVariadicRegionBOp", "format_variadic_region_b_op")
      .regions("regions")
      .form("(regions^ `found_regions`)? attr-dict");

  op("FormatFormatRegionImplicitTerminatorAOp", "format_implicit_terminator_region_a_op")
      .region("region")
      .traits(SingleBlock, implicitTerminator("TestReturnOp"))
      .form("region attr-dict");

  op("FormatSuccessorAOp", "format_successor_a_op")
      .successors("dests")
      .traits(IsTerminator)
      .form("dests attr-dict");
};
