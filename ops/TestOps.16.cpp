#include "generator/Definitions.h"

using namespace generator;

const RegionConstraint oneBlock = {"region with 1 blocks", 1};

static const Definitions operations = [] {
  op("TestOpWithRegionFold", "op_with_region_fold")
      .operand("operand", AnyType)
      .result("result", AnyType)
      .region("region", oneBlock)
      .folder();
  op("TestOpWithRegionFoldNoMemoryEffect", "op_with_region_fold_no_side_effect")
      .region("region", oneBlock)
      .noMemoryEffects();
  op("TestOpWithRegionPattern", "op_with_region_pattern").region("region", oneBlock).canonicalizer();
  op("TestOpWithVariadicResultsAndFolder", "op_with_variadic_results_and_folder")
      .operand("operands", variadic(I32))
      .result("results", variadic(I32))
      .folder();
};
