#include "test-dialect/ops/Constraints.h"

// Where operations come from, as an attribute of their own and as patterns pass it on.

using namespace generator;

static const Definitions locations = [] {
  op("TestLocationAttrOp", "op_with_loc_attr").attribute("loc_attr", LocationAttr).form("loc_attr attr-dict");

  // What patterns make stands at the place of what they match, or at another that they name.
  op("TestLocationSrcOp", "loc_src").operand("", I32).result("", I32);
  op("TestLocationDstOp", "loc_dst")
      .operand("input", I32)
      .result("output", I32)
      .traits(SameOperandsAndResultType);
  op("TestLocationSrcNoResOp", "loc_src_no_res").operand("", I32);
  op("TestLocationDstNoResOp", "loc_dst_no_res").operand("", I32);
};
