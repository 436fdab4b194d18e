#include <gtest/gtest.h>

#include "dialect/TestDialect.h"
#include "ops/AttributeConstraints.h"
#include "ops/Builders.h"
#include "ops/Conversions.h"
#include "ops/Patterns.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/Verifier.h"

// Builders whose arguments are not simply the parts of the operation, one by one.

using namespace pyxo;

namespace {

class BuilderTest : public testing::Test {
protected:
  BuilderTest() { context.getOrLoadDialect<test::TestDialect>(); }

  PYXOContext context;
  OpBuilder builder{&context};
  Location location = builder.getUnknownLoc();
};

TEST_F(BuilderTest, FlagsComeInTheirOrderAndBeforeTheOperand) {
  auto op = test::ConvertBlockArgsOp::create(builder, location, /*is_legal=*/true,
                                             /*replace_with_operand=*/true, /*duplicate=*/false, Value());
  EXPECT_TRUE(op.getIsLegal());
  EXPECT_TRUE(op.getReplaceWithOperand());
  EXPECT_FALSE(op.getDuplicate());
  EXPECT_EQ(op->getNumOperands(), 0u);
  op->destroy();
}

TEST_F(BuilderTest, ArraysAreGivenAndTakenAsTheirElements) {
  int32_t numbers[] = {3, 1, 2};
  auto op = test::ArrayOfAttrOp::create(builder, location, dosk::ArrayRef<test::TestAttrUglyAttr>(), numbers,
                                        dosk::ArrayRef<test::SimpleEnumAttr>());
  EXPECT_EQ(op.getB(), dosk::ArrayRef<int32_t>(numbers));
  EXPECT_TRUE(op.getAAttr() && op.getCAttr()) << "no elements make an empty attribute";
  op.setB({});
  EXPECT_TRUE(op.getB().empty());
  op->destroy();
}

TEST_F(BuilderTest, TypedValuesAreTakenAsTheyAreUntilTheOperationIsVerified) {
  auto op = test::AnotherTwoResultOp::create(builder, location, static_cast<MultiResultOpEnum>(9));
  EXPECT_TRUE(succeeded(test::AnotherTwoResultOpAdaptor(op).verify(location)));
  std::string error;
  ScopedDiagnosticHandler handler(context.getDiagEngine(), [&](Diagnostic &diagnostic) {
    error = diagnostic.str();
    return dosk::success();
  });
  EXPECT_TRUE(failed(verify(op)));
  EXPECT_EQ(
      error,
      "'test.another_two_result' op attribute 'kind' failed to satisfy constraint: Multi-result op kinds");
  op->destroy();
}

TEST_F(BuilderTest, GivenRegionsStandBeforeAsManyNewOnes) {
  dosk::SmallVector<std::unique_ptr<Region>> regions;
  for (int i = 0; i < 2; ++i) {
    regions.push_back(std::make_unique<Region>());
    regions.back()->emplaceBlock();
  }
  auto op = test::ManyRegionsOp::create(builder, location, std::move(regions));
  ASSERT_EQ(op->getNumRegions(), 4u);
  EXPECT_FALSE(op->getRegion(1).empty());
  EXPECT_TRUE(op->getRegion(2).empty());
  op->destroy();
}

}  // namespace
