/*
 * Builds single operations through their `create` functions and checks the operands, attributes,
 * results and regions that they end up with, partly by running the verifier. The fixture supplies
 * the context, the builder and a list of the emitted errors. The builder has no insertion point,
 * so the operations belong to no block and each test has to destroy what it creates, users before
 * the operations whose results they use.
 */
#include <gtest/gtest.h>

#include "pyxo/ir/Builders.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/Verifier.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/AttributeConstraints.h"
#include "test-dialect/ops/Builders.h"
#include "test-dialect/ops/ControlFlow.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/ops/Folding.h"
#include "test-dialect/ops/Locations.h"
#include "test-dialect/ops/Patterns.h"
#include "test-dialect/ops/ValueGroups.h"
#include "tests/unit/pyxo/CollectedErrors.h"

// Tests `create` functions that take other arguments than the operands, attributes and result types of the
// operation.

using namespace pyxo;

namespace {

class BuilderTest : public testing::Test {
protected:
  BuilderTest() { context.getOrLoadDialect<test::TestDialect>(); }

  // Has to stay the first member: the builder and the error list are constructed from it, and
  // members are destroyed in reverse order, so it outlives both.
  PYXOContext context;
  OpBuilder builder{&context};
  Location location = builder.getUnknownLoc();
  CollectedErrors errors{context};
};

TEST_F(BuilderTest, FlagsPrecedeTheOperandInOrder) {
  auto op = test::ConvertBlockArgsOp::create(builder, location, /*is_legal=*/true,
                                             /*replace_with_operand=*/true, /*duplicate=*/false, Value());
  EXPECT_TRUE(op.getIsLegal());
  EXPECT_TRUE(op.getReplaceWithOperand());
  EXPECT_FALSE(op.getDuplicate());
  // The null value that was passed for the operand must add no operand, rather than a null one.
  EXPECT_EQ(op->getNumOperands(), 0u);
  op->destroy();
}

TEST_F(BuilderTest, ArrayAttributesAreSetAndReadAsLists) {
  int32_t numbers[] = {3, 1, 2};
  auto op = test::ArrayOfAttrOp::create(builder, location, dosk::ArrayRef<test::TestAttrUglyAttr>(), numbers,
                                        dosk::ArrayRef<test::SimpleEnumAttr>());
  EXPECT_EQ(op.getB(), dosk::ArrayRef<int32_t>(numbers));
  EXPECT_TRUE(op.getAAttr() && op.getCAttr()) << "an empty list gives an empty attribute, not null";
  op.setB({});
  EXPECT_TRUE(op.getB().empty());
  op->destroy();
}

TEST_F(BuilderTest, NarrowUnsignedNumbersStayPositive) {
  auto op = test::OpNativeCodeCall1::create(builder, location, builder.getI32Type(), Value(), Value(), false,
                                            UINT64_MAX, 1);
  EXPECT_EQ(op.getAttr1(), UINT64_MAX);
  // Replaces the attribute by one of 32 bits, all of them set. The getter must widen it with
  // zeros, which gives 4294967295. Widening with the sign would give UINT64_MAX, the value from
  // above.
  op->setInherentAttr(builder.getStringAttr("attr1"), builder.getI32IntegerAttr(-1));
  EXPECT_EQ(op.getAttr1(), UINT32_MAX);
  op->destroy();
}

TEST_F(BuilderTest, LocationAttributesAreSetAndReadAsLocations) {
  Location place = FileLineColLoc::get(&context, "file", 1, 2);
  auto op = test::TestLocationAttrOp::create(builder, location, place);
  EXPECT_EQ(op.getLocAttr(), place);
  // A null attribute removes the location, and the getter then returns a null location.
  op.setLocAttrAttr({});
  EXPECT_FALSE(op.getLocAttr());
  op->destroy();
}

TEST_F(BuilderTest, EnumerationCasesAreCheckedOnlyByTheVerifier) {
  // 9 is the number of no case of the enumeration. Neither `create` nor the adaptor's verify
  // objects to it, and the error comes from the full verifier.
  auto op = test::AnotherTwoResultOp::create(builder, location, static_cast<MultiResultOpEnum>(9));
  EXPECT_TRUE(succeeded(test::AnotherTwoResultOpAdaptor(op).verify(location)));
  EXPECT_TRUE(failed(verify(op)));
  EXPECT_EQ(errors,
            (std::vector<std::string>{"'test.another_two_result' op attribute 'kind' failed to satisfy "
                                      "constraint: Multi-result op kinds"}));
  op->destroy();
}

TEST_F(BuilderTest, GivenRegionsAreFollowedByAsManyNewOnes) {
  dosk::SmallVector<std::unique_ptr<Region>> regions;
  for (int i = 0; i < 2; ++i) {
    regions.push_back(std::make_unique<Region>());
    // The block tells a given region from a new one, which is empty.
    regions.back()->emplaceBlock();
  }
  auto op = test::ManyRegionsOp::create(builder, location, std::move(regions));
  // Two given regions at indices 0 and 1 are followed by two new ones at 2 and 3.
  ASSERT_EQ(op->getNumRegions(), 4u);
  EXPECT_FALSE(op->getRegion(1).empty());
  EXPECT_TRUE(op->getRegion(2).empty());
  op->destroy();

  // A single region can be passed without a list and follows the same rule: one given, one new.
  auto region = std::make_unique<Region>();
  region->emplaceBlock();
  auto other = test::ManyRegionsOp::create(builder, location, std::move(region));
  ASSERT_EQ(other->getNumRegions(), 2u);
  EXPECT_FALSE(other->getRegion(0).empty());
  EXPECT_TRUE(other->getRegion(1).empty());
  other->destroy();
}

TEST_F(BuilderTest, ANumberCanStandForTheLengthsOfGroups) {
  // The attribute 2 takes the place of result types, and both groups checked below get two
  // results.
  auto op = test::MixedVResultOp3::create(builder, location, builder.getI32IntegerAttr(2));
  EXPECT_TRUE(succeeded(verify(op)));
  EXPECT_EQ(op.getOutput2().size(), 2u);
  EXPECT_EQ(op.getOutput3().size(), 2u);
  op->destroy();
}

TEST_F(BuilderTest, BuildersAcceptBracedLists) {
  Type i32 = builder.getI32Type();
  auto constant = test::TestOpConstant::create(builder, location, i32, builder.getI32IntegerAttr(1));
  Value value = constant.getResult();
  // Destroys the operation after checking it, so the caller must not use it afterwards.
  auto expectOperands = [&](Operation *op, unsigned count) {
    EXPECT_EQ(op->getNumOperands(), count);
    EXPECT_TRUE(succeeded(verify(op)));
    op->destroy();
  };
  ImplicitLocOpBuilder located(location, builder);
  expectOperands(test::MorvexBuildOp2::create(builder, location, i32, {value, value}), 2);
  expectOperands(test::MorvexBuildOp2::create(located, {i32}, {value}, {}), 1);
  // An explicit location is accepted as well by the builder that already carries one.
  expectOperands(test::MorvexBuildOp2::create(located, location, i32, {}), 0);
  auto two = test::MorvexBuildOp6::create(builder, location, {value}, {value, value});
  // Passes on the groups read from `two`, one value and two values, which makes three operands
  // again. `two` must still exist here, so it is checked and destroyed only afterwards.
  expectOperands(test::MorvexBuildOp6::create(builder, location, two.getB(), two.getA()), 3);
  expectOperands(two, 3);
  // Comes last because the operations above use its result.
  constant->destroy();
}

TEST_F(BuilderTest, VerifyInvariantsDoesNotCheckTraits) {
  // A terminator outside of any block. It has a result, although it must have none.
  auto op = test::TestCrashingReturnOp::create(builder, location, builder.getI32Type(), ValueRange(), true);
  EXPECT_TRUE(succeeded(op.verifyInvariants()));
  EXPECT_TRUE(failed(verify(op)));
  op.setValid(false);
  EXPECT_TRUE(failed(op.verifyInvariants()));
  // The first error is from the full verifier, which also checks the traits. The second is from
  // verifyInvariants after the flag was cleared, and the earlier successful call added none.
  EXPECT_EQ(errors, (std::vector<std::string>{"'test.crashing_return' op expected 0 results, but had 1",
                                              "'test.crashing_return' op requires 'valid' unit attribute"}));
  op->destroy();
}

}  // namespace
