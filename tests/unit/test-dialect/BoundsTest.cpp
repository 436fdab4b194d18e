#include <gtest/gtest.h>

#include "pyxo/interfaces/ValueBounds.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/text/Parser.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/Bounds.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/ops/Folding.h"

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
  /// Returns the range that the operation infers for its result, if any.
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

TEST_F(BoundsTest, IncrementedRangesStopAtTheLargestNumber) {
  builder.setInsertionPointToEnd(&block);
  auto source = test::TestTypeProducerOp::create(builder, location, builder.getIntegerType(8));
  auto op = test::TestIncrementOp::create(builder, location, source->getResult(0));
  EXPECT_EQ(infer(op, ConstantIntRanges(number(3), number(255), number(-1), number(127))),
            ConstantIntRanges(number(4), number(255), number(0), number(127)));
}

TEST_F(BoundsTest, StatedBoundsAreClampedToTheWidth) {
  builder.setInsertionPointToEnd(&block);
  auto op = test::TestWithBoundsOp::create(builder, location, Type(builder.getIntegerType(8)), bound(3, 8),
                                           bound(300, 16), bound(-300, 16), bound(300, 16));
  EXPECT_EQ(infer(op), ConstantIntRanges(number(3), number(255), number(-128), number(127)));

  // An unsigned bound stays positive in a wider type.
  IntegerAttr large = builder.getIntegerAttr(builder.getIntegerType(8, false), number(200));
  op = test::TestWithBoundsOp::create(builder, location, Type(builder.getIntegerType(16)), large, large,
                                      large, bound(-56, 8));
  EXPECT_EQ(infer(op), ConstantIntRanges(number(200, 16), number(200, 16), number(200, 16), number(-56, 16)));
}

TEST_F(BoundsTest, StoresTheKnownRangeInAttributes) {
  builder.setInsertionPointToEnd(&block);
  auto source = test::TestTypeProducerOp::create(builder, location, builder.getIntegerType(8));
  auto op = test::TestReflectBoundsOp::create(builder, location, source->getResult(0), IntegerAttr(),
                                              IntegerAttr(), IntegerAttr(), IntegerAttr());
  infer(op, ConstantIntRanges(number(0), number(10), number(0), number(10)));
  EXPECT_EQ(op.getUmaxAttr(), builder.getIntegerAttr(builder.getIntegerType(8, false), 10));
  EXPECT_EQ(op.getSmaxAttr(), builder.getIntegerAttr(builder.getIntegerType(8, true), 10));
}

TEST_F(BoundsTest, ComparisonsDivideTheirOperandsInOrder) {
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

/// Each "test.reflect_bounds" stores the known range of its operand in its attributes.
TEST_F(BoundsTest, RangesAreInferredFromPreviousOperations) {
  OwnedOperation module = parseSourceText(&context, "test", R"(
    %0 = test.with_bounds {umin = 0 : i8, umax = 10 : i8, smin = 0 : i8, smax = 10 : i8} : i8
    %1 = test.increment %0 : i8
    %2 = test.reflect_bounds %1 : i8
    %3 = "test.constant"() <{value = 41 : i8}> : () -> i8
    %4 = test.increment %3 : i8
    %5 = test.reflect_bounds %4 : i8
    %6 = test.without_bounds : i8
    %7 = test.increment %6 : i8
    %8 = test.reflect_bounds %7 : i8
    test.with_bounds_region {umin = 7 : i8, umax = 9 : i8, smin = 7 : i8, smax = 9 : i8} %value: i8 {
      %9 = test.reflect_bounds %value : i8
    }
    %10 = "test.constant"() <{value = 41 : i32}> : () -> i8)");
  ASSERT_TRUE(module);
  auto ranges = inferIntegerRanges(module.get());
  std::vector<std::pair<int, int>> reflected;
  module->walk([&](test::TestReflectBoundsOp op) {
    if (IntegerAttr minimum = op.getUminAttr())
      reflected.emplace_back(minimum.getValue().getZExtValue(), op.getUmaxAttr().getValue().getZExtValue());
    else
      EXPECT_FALSE(ranges.contains(op->getOperand(0)));
  });
  EXPECT_EQ(reflected, (std::vector<std::pair<int, int>>{{1, 11}, {42, 42}, {7, 9}}));
  // The number of the last constant has another type than its result, so the range is unknown.
  module->walk([&](test::TestOpConstant op) {
    auto range = ranges.find(op->getResult(0));
    if (op->getNextNode())
      EXPECT_EQ(range->second, ConstantIntRanges(number(41), number(41), number(41), number(41)));
    else
      EXPECT_EQ(range, ranges.end());
  });
}

}  // namespace
