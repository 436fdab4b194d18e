/*
 * Checks that a wrong rewrite rule ends the process with a message that tells what is wrong. A
 * rule is written as `match`, then `becomes`, then `named`, and the first test adds the last step
 * through `finish`. Its mistakes are found from the definition alone. The second test needs a real
 * operation and a rewriter, because values that a function computes are first looked at in
 * `matchAndRewrite`.
 */
#include "test-dialect/patterns/rules/Rule.h"

#include <gtest/gtest.h>

#include "pyxo/ir/Builders.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/Patterns.h"
#include "test-dialect/ops/Properties.h"
#include "test-dialect/ops/Regions.h"
#include "test-dialect/ops/ValueGroups.h"

using namespace test;
using namespace test::rules;

namespace {

// Completes a rule by naming it. The message "'Rule' has no 'becomes'" contains the name given
// here, so a missing `becomes` can't be reported before this call.
void finish(Rule rule) { std::move(rule).named("Rule"); }

/// Each wrong rule is refused when it is defined, even if no operation ever matches it.
TEST(RuleDeathTest, RefusesWrongRules) {
  // The pattern for the number after the file name keeps the test independent of where this
  // statement stands in the file.
  EXPECT_DEATH(finish(match<OpD>("x")), "RuleTest.cpp:[0-9]+: 'Rule' has no 'becomes'");

  // Names.
  EXPECT_DEATH(finish(match<OpD>("x").becomes("y")), "'y' stands for nothing");
  // Names are known from the point where they are defined. The second new operation defines 'y',
  // which is too late for the first one.
  EXPECT_DEATH(finish(match<OpD>("x").becomes(make<OpE>("y"), make<OpE>("x").as({"y"}))),
               "'y' stands for nothing");
  // 'x' is already the operand of the matched operation, so a new result can't take the same name.
  EXPECT_DEATH(finish(match<OpD>("x").becomes(make<OpE>("x").as({"x"}), "x")), "'x' stands for two things");

  // Attributes.
  EXPECT_DEATH(finish(match<OpD>("x", attr("atr")).becomes("x")), "'test.op_d' has no attribute 'atr'");
  // An `attr` without a value refers to the matched operation, so the message names "test.op_d"
  // although the mistake is inside `make<OpB>`. With a value, as in the next check, it belongs to
  // the new operation.
  EXPECT_DEATH(finish(match<OpD>("x").becomes(make<OpB>("x", attr("attr")))),
               "'test.op_d' has no attribute 'attr'");
  EXPECT_DEATH(finish(match<OpD>("x").becomes(make<OpB>("x", attr("atr", i32(1))))),
               "'test.op_b' has no attribute 'atr'");
  EXPECT_DEATH(finish(match<TestOpWithPropertiesAndAttr>(attr("rhs")).becomes("x")),
               "'test.with_properties_and_attr' has no attribute 'rhs', but a property");
  EXPECT_DEATH(finish(match<OpD>("x").becomes(make<OpB>("x"))), "'test.op_b' needs the attribute 'attr'");
  EXPECT_DEATH(finish(match<OpD>("x").becomes(make<TestOpWithPropertiesAndAttr>(attr("lhs", i32(1))), "x")),
               "'test.with_properties_and_attr' needs the property 'rhs'");

  // Operands.
  EXPECT_DEATH(finish(match<OpD>("x", "y").becomes("x")),
               "RuleTest.cpp:[0-9]+: 'test.op_d' takes fewer operands");
  // A `group` covers several values, but it stands at the place of a single operand here.
  EXPECT_DEATH(finish(match<OpN>(group({"x", "y"}), "z").becomes("x")),
               "'group' tests several operands where the operation has one");
  EXPECT_DEATH(finish(match<OpD>("x").becomes(make<OpE>("x", "x"))), "'test.op_e' needs 1 operand, not 2");
  EXPECT_DEATH(finish(match<OpD>("x").becomes(make<OpN>("x"))), "'test.op_n' needs 2 operands, not 1");
  // 'inputs' stands for a variable number of operands. Two of them might fit at run time, but the
  // count must be certain when the rule is defined.
  EXPECT_DEATH(finish(match<OneVResOneVOperandOp1>("inputs").becomes(make<OpN>("inputs"))),
               "'test.op_n' needs 2 operands, not any number");
  // Two values are given, yet none of them counts as the required 'c' operand.
  EXPECT_DEATH(finish(match<OpD>("x").becomes(make<AttrSizedOperandOp>("x", "x"))),
               "'test.attr_sized_operands' needs 1 'c' operand, not 0");

  // Results and regions.
  EXPECT_DEATH(finish(match<OpD>("x").becomes("x", "x")), "'test.op_d' needs 1 result, not 2");
  EXPECT_DEATH(
      finish(match<OpSymbolBindingNoResult>("x").becomes("x")),
      "RuleTest.cpp:[0-9]+: 'x' can't replace 'test.symbol_binding_no_result', which has no results");
  EXPECT_DEATH(finish(match<OpD>("x").becomes(make<OpX>(make<OpX>("x")))),
               "'test.op_x' needs 'types' for its results");
  EXPECT_DEATH(finish(match<OpD>("x").becomes(make<OneRegionOp>())),
               "'test.one_region_op' has regions or successors, which rules can't make");
  EXPECT_DEATH(
      finish(match<OpD>("x").becomes(make<AttrSizedResultCompileTestOp>())),
      "'test.attr_sized_results_compile_test' stores the sizes of its result groups, which rules can't "
      "set");
}

/// Functions that compute a part of the new operation can only be checked when they are called.
TEST(RuleDeathTest, NamesTheRuleWhenItIsApplied) {
  pyxo::DialectRegistry registry;
  registerTestDialect(registry);
  pyxo::PYXOContext context(registry);
  context.getOrLoadDialect("test");
  // Needed for "a.value" below, an operation of no registered dialect that just supplies an i32
  // operand.
  context.allowUnregisteredDialects();
  pyxo::PatternRewriter rewriter(&context);
  pyxo::Location location = rewriter.getUnknownLoc();
  pyxo::Block block;
  rewriter.setInsertionPointToEnd(&block);
  pyxo::Value value = rewriter.create(location, "a.value", {}, {rewriter.getI32Type()})->getResult(0);
  OpD root = OpD::create(rewriter, location, rewriter.getI32Type(), value);
  // This definition stands outside the death check, so it has to succeed although 'y' stands for
  // nothing. The name inside `constantOf` is looked up when the rule is applied.
  NamedRule wrong = match<OpD>("x").becomes(make<OpB>("x", attr("attr", constantOf("y")))).named("Rule");
  EXPECT_DEATH((void)wrong.rule->matchAndRewrite(root, rewriter),
               "RuleTest.cpp:[0-9]+: 'y' stands for nothing");
  // `root` can be used again, because the first death check ran in a child process and changed
  // nothing here.
  wrong = match<OpD>("x").becomes(make<OpB>("x", attr("attr", string("5")))).named("Rule");
  EXPECT_DEATH((void)wrong.rule->matchAndRewrite(root, rewriter),
               "RuleTest.cpp:[0-9]+: 'test.op_b' can't store the attribute that is given for 'attr'");
}

}  // namespace
