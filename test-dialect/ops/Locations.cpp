#include "test-dialect/ops/Constraints.h"

// An operation with a location as attribute, and operations for patterns that set locations.

using namespace generator;

static const Definitions locations = [] {
  op("TestLocationAttrOp", "op_with_loc_attr").attribute("loc_attr", LocationAttr).form("loc_attr attr-dict");

  // Patterns replace "src" by "dst" operations, and choose the location of each new operation.
  op("TestLocationSrcOp", "loc_src").operand("", I32).result("", I32);
  op("TestLocationDstOp", "loc_dst")
      .operand("input", I32)
      .result("output", I32)
      .traits(SameOperandsAndResultType);
  op("TestLocationSrcNoResOp", "loc_src_no_res").operand("", I32);
  op("TestLocationDstNoResOp", "loc_dst_no_res").operand("", I32);
};
