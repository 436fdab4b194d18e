#include "test-dialect/ops/Constraints.h"

// Data layouts: the sizes of types, which a module or any operation with regions may define.

using namespace generator;

static const Definitions dataLayout = [] {
  op("OpWithDataLayoutOp", "op_with_data_layout")
      .regions()
      .traits(IsIsolatedFromAbove, HasDefaultDLTIDataLayout)
      .implements("DataLayoutOpInterface");
  op("DataLayoutQueryOp", "data_layout_query").result("res", AnyType);
};
