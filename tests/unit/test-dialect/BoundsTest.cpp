#include <gtest/gtest.h>

#include "dialect/TestDialect.h"
#include "ops/TestOps.1.h"
#include "ops/TestOps.13.h"
#include "ops/TestOps.17.h"
#include "ops/TestOps.18.h"
#include "ops/TestOps.19.h"
#include "pyxo/interfaces/ValueBounds.h"
#include "pyxo/ir/Builders.h"

using namespace pyxo;

namespace {

class BoundsTest : public testing::Test {
protected:
  BoundsTest() { context.getOrLoadDialect<test::TestDialect>(); }
  ~BoundsTest() override { block.clear(); }

  static dosk::APInt number(int64_t value, unsigned width = 8) {
    return dosk::APInt(width, static_cast<uint64_t>(value));
  }
  IntegerAttr bound(int64_t value, unsigned width) {
    return builder.getIntegerAttr(builder.getIntegerType(width), number(value, width));
  }
  /// What the operation says of a value, if anything.
  template <class Op>
  std::optional<ConstantIntRanges> infer(Op op, dosk::ArrayRef<ConstantIntRanges> operands = {}) {
    std::optional<ConstantIntRanges> result;
    op.inferResultRanges(operands, [&](Value, const ConstantIntRanges &range) { result = range; });
    return result;
  }

  PYXOContext context;
  OpBuilder builder{&context};
  Location location = builder.getUnknownLoc();
  Block block;
};

TEST_F(BoundsTest, IncrementsStopAtTheLastNumber) {
  builder.setInsertionPointToEnd(&block);
  auto source = test::TestTypeProducerOp::create(builder, location, builder.getIntegerType(8));
  auto op = test::TestIncrementOp::create(builder, location, source->getResult(0));
  EXPECT_EQ(infer(op, ConstantIntRanges(number(3), number(255), number(-1), number(127))),
            ConstantIntRanges(number(4), number(255), number(0), number(127)));
}

TEST_F(BoundsTest, StatedBoundsFitTheirValue) {
  builder.setInsertionPointToEnd(&block);
  auto op = test::TestWithBoundsOp::create(builder, location, Type(builder.getIntegerType(8)), bound(3, 8),
                                           bound(300, 16), bound(-300, 16), bound(300, 16));
  EXPECT_EQ(infer(op), ConstantIntRanges(number(3), number(255), number(-128), number(127)));
}

TEST_F(BoundsTest, ReflectsWhatIsKnown) {
  builder.setInsertionPointToEnd(&block);
  auto source = test::TestTypeProducerOp::create(builder, location, builder.getIntegerType(8));
  auto op = test::TestReflectBoundsOp::create(builder, location, source->getResult(0), IntegerAttr(),
                                              IntegerAttr(), IntegerAttr(), IntegerAttr());
  infer(op, ConstantIntRanges(number(0), number(10), number(0), number(10)));
  EXPECT_EQ(op.getUmaxAttr(), builder.getIntegerAttr(builder.getIntegerType(8, false), 10));
  EXPECT_EQ(op.getSmaxAttr(), builder.getIntegerAttr(builder.getIntegerType(8, true), 10));
}

TEST_F(BoundsTest, ComparisonsTakeTheirOperandsInTurn) {
  builder.setInsertionPointToEnd(&block);
  Type index = builder.getIndexType();
  dosk::SmallVector<Value> values;
  for (int i = 0; i < 3; ++i)
    values.push_back(test::TestTypeProducerOp::create(builder, location, index)->getResult(0));
  AffineMapAttr sum = AffineMapAttr::get(AffineMap::getMultiDimIdentityMap(2, &context));
  auto op = test::CompareOp::create(builder, location, ValueRange(values), "LE", sum, AffineMapAttr(), false);
  EXPECT_EQ(op.getComparisonOperator(), ValueBoundsConstraintSet::LE);
  EXPECT_EQ(op.getLhs().getOperands().size(), 2u);
  EXPECT_EQ(op.getRhs().getOperands().front(), values[2]);

  ValueBoundsConstraintSet constraints;
  auto limited = test::TestValueWithBoundsOp::create(builder, location, number(4, 64), number(7, 64));
  Value value = limited->getResult(0);
  limited.populateBoundsForIndexValue(value, constraints);
  EXPECT_EQ(constraints.getBounds(),
            (dosk::ArrayRef<ValueBoundsConstraintSet::Bound>(
                {{value, ValueBoundsConstraintSet::GE, 4}, {value, ValueBoundsConstraintSet::LE, 7}})));
}

}  // namespace
