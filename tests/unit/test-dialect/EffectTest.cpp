/*
 * Checks the memory effects that operations of the test dialect report, whether fixed by their
 * definition or computed from their attributes, and when an operation may be speculated. effectsOf
 * parses a short program, asks its last operation for the effects and joins their descriptions in
 * the order reported, so the expected strings fix that order too. All tests share one context.
 */
#include <gtest/gtest.h>

#include "dosk/Stream.h"
#include "pyxo/interfaces/MemoryEffectOpInterface.h"
#include "pyxo/text/Parser.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/Effects.h"

using namespace pyxo;

namespace {

// Puts an effect into words as kind, target and resource, such as "allocate result 0 in <Test>". A
// missing target and the default resource are left out, so a plain "read" has neither.
std::string describe(const MemoryEffects::EffectInstance &instance) {
  std::string text;
  dosk::raw_string_ostream stream(text);
  auto *effect = instance.getEffect();
  stream << (isa<MemoryEffects::Read>(effect)       ? "read"
             : isa<MemoryEffects::Write>(effect)    ? "write"
             : isa<MemoryEffects::Allocate>(effect) ? "allocate"
                                                    : "free");
  const SideEffects::EffectTarget &target = instance.getTarget();
  if (auto *operand = std::get_if<OpOperand *>(&target))
    stream << " operand " << (*operand)->getOperandNumber();
  else if (auto *result = std::get_if<OpResult>(&target))
    stream << " result " << result->getResultNumber();
  else if (auto *argument = std::get_if<BlockArgument>(&target))
    stream << " argument " << argument->getArgNumber();
  else if (auto *symbol = std::get_if<SymbolRefAttr>(&target))
    stream << " " << *symbol;
  // Resources are compared by address, as there is one object for each kind.
  if (instance.getResource() != SideEffects::DefaultResource::get())
    stream << " in " << instance.getResource()->getName();
  return text;
}

// Created on the first call and kept until the program ends, so the dialects are loaded once for
// all tests.
PYXOContext &getContext() {
  static PYXOContext context([] {
    DialectRegistry registry;
    test::registerTestDialect(registry);
    return registry;
  }());
  return context;
}

/// Returns the effects of the last operation in the text, separated by commas.
std::string effectsOf(const std::string &text) {
  // The line put in front defines %b, which the text may use as an operand. It stands in the same
  // block, so the operation in question has to be the last one.
  OwnedOperation module =
      parseSourceText(&getContext(), "test", "%b = \"test.x\"() : () -> memref<2xf32>\n" + text);
  if (!module)
    return "no module";
  // Not every operation has the interface. "unknown" tells that case from the empty string, which
  // means that the operation reports no effects.
  auto op = dyn_cast<MemoryEffectOpInterface>(&module->getRegion(0).front().back());
  if (!op)
    return "unknown";
  dosk::SmallVector<MemoryEffects::EffectInstance> effects;
  op.getEffects(effects);
  std::string result;
  for (const auto &effect : effects)
    result += (result.empty() ? "" : ", ") + describe(effect);
  return result;
}

TEST(EffectTest, FollowsFromTheDefinition) {
  EXPECT_EQ(
      effectsOf(R"("test.op_with_effects_a"(%b, %b) <{first = @a, second = @b::@c, optional_symbol = @d}>
                           : (memref<2xf32>, memref<2xf32>) -> memref<1xi8>)"),
      "read operand 0, read operand 1, read @a, write @b::@c, read @d, allocate result 0 in <Test>");
  // Without operands and the optional symbol, their effects disappear, and the other three remain
  // as above.
  EXPECT_EQ(effectsOf(R"("test.op_with_effects_a"() <{first = @a, second = @b}> : () -> memref<1xi8>)"),
            "read @a, write @b, allocate result 0 in <Test>");
  EXPECT_EQ(effectsOf(R"("test.op_with_effects_b"() : () -> ())"), "write in <Test>");
  EXPECT_EQ(effectsOf(R"("test.op_with_memread"() : () -> i8)"), "read");
  EXPECT_EQ(effectsOf(R"("test.test_effects_result"() : () -> i32)"), "allocate result 0, write result 0");
  EXPECT_EQ(effectsOf(R"("test.region_buffer_based"(%b, %b) ({}) : (memref<2xf32>, memref<2xf32>) -> ())"),
            "read operand 0, write operand 1");
  EXPECT_EQ(effectsOf(R"("test.read_buffer"(%b) : (memref<2xf32>) -> ())"), "read operand 0, write");
}

TEST(EffectTest, FollowsFromTheAttributes) {
  EXPECT_EQ(effectsOf(R"("test.conditional_side_effect_op"() <{has_effects = true}> : () -> i32)"),
            "read, write, free, allocate");
  // Empty rather than "unknown": the operation still has the interface and states that it has no
  // effects.
  EXPECT_EQ(effectsOf(R"("test.conditional_side_effect_op"() <{has_effects = false}> : () -> i32)"), "");

  // Puts the given text into the `effects` attribute of an operation with one result and no
  // operands.
  auto listed = [](const std::string &effects) {
    return effectsOf("\"test.side_effect_op\"() {effects = " + effects + "} : () -> i32");
  };
  EXPECT_EQ(listed(R"([{effect = "read", test_resource}, {effect = "write", on_result}])"),
            "read in <Test>, write result 0");
  // With both keys present, test_resource decides.
  EXPECT_EQ(listed(R"([{effect = "free", test_resource, test_nonaddressable_resource}])"), "free in <Test>");
  // on_result takes precedence over on_reference, which counts only when it stands alone.
  EXPECT_EQ(
      listed(R"([{effect = "read", on_result, on_reference = @a}, {effect = "read", on_reference = @a}])"),
      "read result 0, read @a");
  // No value can point into a non-addressable resource, so the effect doesn't refer to the result.
  EXPECT_EQ(listed(R"([{effect = "read", on_result, test_nonaddressable_resource_a}])"),
            "read in <TestNonAddressableA>");
  // Entries that can't be understood count as writes: an unknown kind, a number instead of a
  // dictionary, and a kind that is no string. The last one keeps its target.
  EXPECT_EQ(listed(R"([{effect = "look"}, 5, {effect = 5, on_result}])"), "write, write, write result 0");
  // The attribute is no array, so there are no entries and no effects.
  EXPECT_EQ(listed(R"("read")"), "");

  // Builds an operation with the operand %b, one result and the given region, and a single write
  // whose target is chosen by the keys.
  auto onRegion = [](const std::string &keys, const std::string &region) {
    return effectsOf("%r = test.side_effect_with_region_op(%b) " + region +
                     " {effects = [{effect = \"write\", " + keys + "}]} : memref<2xf32> -> i32");
  };
  // The keys are tried in the order result, operand, argument, whatever their order in the text.
  EXPECT_EQ(onRegion("on_operand, on_argument", "{}"), "write operand 0");
  EXPECT_EQ(onRegion("on_result, on_operand", "{}"), "write result 0");
  EXPECT_EQ(onRegion("on_argument", "{\n^bb0(%a: i32): \"test.return\"() : () -> () }"), "write argument 0");
  // An empty region has no block and so no argument to refer to. The write is still reported, but
  // without a target.
  EXPECT_EQ(onRegion("on_argument", "{}"), "write");
}

TEST(EffectTest, OperationsOnConstantsAreSpeculatable) {
  OwnedOperation module = parseSourceText(&getContext(), "test", R"(
    %0 = arith.constant 1 : i32
    %1 = "test.conditionally_speculatable_op"(%0) : (i32) -> i32
    %2 = "test.conditionally_speculatable_op"(%1) : (i32) -> i32)");
  ASSERT_TRUE(module);
  std::vector<Speculatability> answers;
  module->walk([&](test::ConditionallySpeculatableOp op) { answers.push_back(op.getSpeculatability()); });
  // The operand of %1 is a constant, so %1 may be speculated. The operand of %2 is the result of
  // %1, which is no constant, even though %1 itself is speculatable.
  EXPECT_EQ(answers, (std::vector{Speculatability::Speculatable, Speculatability::NotSpeculatable}));
}

}  // namespace
