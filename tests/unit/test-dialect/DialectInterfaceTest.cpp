/*
 * Checks how the test dialect is loaded and which interfaces it and its operations provide. The
 * fixture's context knows the dialect from a registry, and a test loads it by name or by parsing a
 * program that uses it. Tests on operations then walk the single block of the parsed module and
 * cast each operation to the interface in question.
 */
#include <gtest/gtest.h>

#include "pyxo/dialects/bufferization/BufferizationDialect.h"
#include "pyxo/dialects/dlti/DLTIDialect.h"
#include "pyxo/dialects/emitc/EmitCDialect.h"
#include "pyxo/interfaces/ConvertToEmitCPatternInterface.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/rewrite/ConversionTarget.h"
#include "pyxo/rewrite/Pattern.h"
#include "pyxo/rewrite/TypeConverter.h"
#include "pyxo/text/Parser.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/interfaces/TestEffectOpInterface.h"
#include "test-dialect/interfaces/TestOptionallyImplementedOpInterface.h"
#include "test-dialect/ops/Calls.h"
#include "test-dialect/types/Interfaces.h"

using namespace pyxo;

namespace {

class DialectInterfaceTest : public testing::Test {
protected:
  OwnedOperation parse(dosk::StringRef text) { return parseSourceText(&context, "test", text.str()); }

  static DialectRegistry makeRegistry() {
    DialectRegistry registry;
    test::registerTestDialect(registry);
    return registry;
  }

  // The registry only makes the dialect available by name. Nothing is loaded until a test asks for
  // it, which the first two tests rely on.
  PYXOContext context{makeRegistry()};
};

TEST_F(DialectInterfaceTest, LoadsOnceWithItsDependencies) {
  Dialect *dialect = context.getOrLoadDialect("test");
  EXPECT_EQ(context.getOrLoadDialect("test"), dialect);
  // Patterns and region builders create operations of these dialects, but don't load the dialects first.
  for (const char *name : {"dlti", "bufferization", "arith", "cf", "emitc", "func", "linalg", "tensor"})
    EXPECT_TRUE(context.getLoadedDialect(name)) << name;
}

TEST_F(DialectInterfaceTest, LoadsWhileADependencyIsLoading) {
  using bufferization::BufferizationDialect;
  Dialect *dialect = nullptr;
  // The callback runs while "bufferization" is being loaded, and the test dialect loaded inside it
  // depends on "bufferization" in turn. The inner request must not start the same load again,
  // which would never end.
  context.getOrLoadDialect("bufferization", TypeID::get<BufferizationDialect>(), [&] {
    dialect = context.getOrLoadDialect("test");
    return std::make_unique<BufferizationDialect>(&context);
  });
  EXPECT_TRUE(dialect);
  EXPECT_EQ(context.getLoadedDialect("test"), dialect);
}

TEST_F(DialectInterfaceTest, CallsKeepTheirGroupsWhenAnArgumentIsErased) {
  OwnedOperation module = parse(R"(
    %0:4 = "x.values"() : () -> (i32, i32, i32, i32)
    "test.call_with_segments"(%0#0, %0#1, %0#2, %0#3) <{callee = @f, operandSegmentSizes = dense_array<i32, [1, 2, 1]>}>
      : (i32, i32, i32, i32) -> ())");
  ASSERT_TRUE(module);
  Operation *values = &module->getRegion(0).front().front();
  auto call = dyn_cast<test::CallWithSegmentsOp>(&module->getRegion(0).front().back());
  ASSERT_TRUE(call);
  // The sizes [1, 2, 1] split the four values into #0, then #1 and #2, then #3. The call arguments
  // are the middle group, which is the slice of length 2 from index 1.
  EXPECT_EQ(call.getArgOperands(), ValueRange(values->getResults().slice(1, 2)));
  // Removes #1, so #2 is the only argument left. The middle size has to drop from 2 to 1 along
  // with it, or the groups would no longer add up to the three remaining operands.
  call.getArgOperandsMutable().erase(0);
  EXPECT_EQ(call.getArgOperands(), ValueRange(values->getResults().slice(2, 1)));
  EXPECT_EQ(call->getAttr("operandSegmentSizes"), DenseI32ArrayAttr::get(&context, {1, 1, 1}));
}

TEST_F(DialectInterfaceTest, ImplementsEffectsForOneUnregisteredOperation) {
  OwnedOperation module = parse(R"(
    "test.unregistered_side_effect_op"() {effect_parameter = affine_map<(d0, d1) -> (d1, d0)>} : () -> ()
    "test.unregistered_side_effect_op"() {effect_parameter = 1} : () -> ()
    "test.other_op"() {effect_parameter = affine_map<(d0, d1) -> (d1, d0)>} : () -> ())");
  ASSERT_TRUE(module);

  // Holds -1 for an operation without the interface, which keeps it apart from one that has the
  // interface but reports no effects.
  std::vector<int> effectCounts;
  for (Operation &op : module->getRegion(0).front()) {
    auto interface = dyn_cast<TestEffectOpInterface>(&op);
    if (!interface) {
      effectCounts.push_back(-1);
      continue;
    }
    dosk::SmallVector<SideEffects::EffectInstance<TestEffects::Effect>> effects;
    interface.getEffects(effects);
    effectCounts.push_back(static_cast<int>(effects.size()));
    for (const auto &effect : effects)
      EXPECT_EQ(effect.getParameters(), op.getAttr("effect_parameter"));
  }
  // The affine map gives one effect that carries the map as its parameter. The number 1 gives
  // none, although the interface is there. The last operation has a suitable attribute but the
  // wrong name.
  EXPECT_EQ(effectCounts, (std::vector<int>{1, 0, -1}));
}

TEST_F(DialectInterfaceTest, AnOperationMayDecideWhetherItImplementsAnInterface) {
  OwnedOperation module = parse(R"(
    "test.op_optionally_implementing_interface"() <{implementsInterface = true}> : () -> ()
    "test.op_optionally_implementing_interface"() <{implementsInterface = false}> : () -> ())");
  ASSERT_TRUE(module);
  // True for the first operation and false for the second. Both have the same class, so the answer
  // must come from the attribute of each operation, and isa and dyn_cast must agree on it.
  bool isExpected = true;
  for (Operation &op : module->getRegion(0).front()) {
    EXPECT_EQ(isa<TestOptionallyImplementedOpInterface>(&op), isExpected);
    EXPECT_EQ(static_cast<bool>(dyn_cast<TestOptionallyImplementedOpInterface>(&op)), isExpected);
    isExpected = false;
  }
}

TEST_F(DialectInterfaceTest, ConvertsOnlyItsMemoryElementType) {
  auto *interface = context.getOrLoadDialect("test")->getInterface<ConvertToEmitCPatternInterface>();
  ASSERT_TRUE(interface);
  ConversionTarget target(&context);
  TypeConverter converter;
  RewritePatternSet patterns(&context);
  // Has to run before the checks below, because it registers the type conversion in `converter`.
  interface->populateConvertToEmitCConversionPatterns(target, converter, patterns, std::nullopt);

  EXPECT_EQ(converter.convertType(test::TestMemRefElementTypeType::get(&context)),
            emitc::OpaqueType::get(&context, "TestElementT"));
  // A null type means that no conversion applies. The interface must not add a general one that
  // lets other types through unchanged.
  EXPECT_FALSE(converter.convertType(IntegerType::get(&context, 32)));
}

}  // namespace
