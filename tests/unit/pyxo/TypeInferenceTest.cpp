#include <gtest/gtest.h>

#include "pyxo/ir/Builders.h"
#include "tests/instances/Traits.h"
#include "tests/instances/TerseDialect.h"

using namespace pyxo;

/// "terse.sum" has the trait SameOperandsAndResultType, but its result type doesn't depend on the operands.
TEST(TypeInference, NeedsNoOperandForAKnownType) {
  PYXOContext context;
  context.getOrLoadDialect<terse::TerseDialect>();
  OpBuilder builder(&context);
  auto sum = terse::SumOp::create(builder, builder.getUnknownLoc(), ValueRange());
  EXPECT_EQ(sum.getSum().getType(), builder.getI32Type());
  sum->destroy();
}
