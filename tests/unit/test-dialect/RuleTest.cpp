#include "test-dialect/patterns/rules/Rule.h"

#include <gtest/gtest.h>

#include "pyxo/ir/DialectRegistry.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "pyxo/text/Parser.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/Patterns.h"

using namespace pyxo;
using namespace test;
using namespace test::rules;

namespace {

/// Tries a rule on a "test.op_d".
void apply(Rule rule) {
  DialectRegistry registry;
  registerTestDialect(registry);
  PYXOContext context(registry);
  context.allowUnregisteredDialects();
  OwnedOperation module = parseSourceText(&context, "input",
                                          "%0 = \"a.b\"() : () -> i32\n"
                                          "%1 = \"test.op_d\"(%0) : (i32) -> i32\n"
                                          "\"a.c\"(%1) : (i32) -> ()\n");
  const NamedRule rules[] = {std::move(rule).named("Rule")};
  RewritePatternSet patterns(&context);
  addRules(rules, patterns);
  (void)applyPatternsGreedily(module.get(), std::move(patterns));
}

TEST(RuleDeathTest, RefusesWhatCantBeMeant) {
  EXPECT_DEATH(apply(match<OpD>("x").becomes("y")), "'y' stands for nothing");
  // Only what stands behind a result can use it.
  EXPECT_DEATH(apply(match<OpD>("x").becomes(make<OpE>("y"), make<OpE>("x").as({"y"}))),
               "'y' stands for nothing");
  EXPECT_DEATH(apply(match<OpD>("x", attr("atr")).becomes("x")), "'test.op_d' has no attribute 'atr'");
  EXPECT_DEATH(apply(match<OpD>("x").becomes(make<OpB>("x", attr("attr")))),
               "'test.op_d' has no attribute 'attr'");
  EXPECT_DEATH(apply(match<OpD>("x").becomes(make<OpB>("x", attr("atr", i32(1))))),
               "'test.op_b' has no attribute 'atr'");
  EXPECT_DEATH(apply(match<OpD>("x", "y").becomes("x")), "'test.op_d' takes fewer operands");
  EXPECT_DEATH(apply(match<OpD>("x").becomes(make<OpE>("x", "x"))), "'test.op_e' takes fewer operands");
}

}  // namespace
