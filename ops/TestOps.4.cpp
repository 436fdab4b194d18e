#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("OneRegionOp", "one_region_op").region("body");
  op("OneRegionWithOperandsOp", "one_region_with_operands_op")
      .operand("operands", variadic(AnyType))
      .region("body");
};
