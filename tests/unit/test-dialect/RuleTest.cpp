#include "patterns/rules/Rule.h"

#include <gtest/gtest.h>

#include "ops/Patterns.h"

using namespace test;
using namespace test::rules;

namespace {

TEST(RuleDeathTest, RefusesWhatCantBeMeant) {
  auto expectRefusal = [](Rule (*makeRule)(), const char *text) {
    EXPECT_DEATH(RuleSet(makeRule().named("ThisRule")), text);
  };
  expectRefusal([] { return match<OpD>("x").becomes("y"); },
                "'ThisRule' uses 'y', which stands for nothing there");
  expectRefusal([] { return match<OpD>("x").becomes(make<OpE>(make<OpE>("y"))); }, "uses 'y'");
  expectRefusal([] { return match<OpD>("x").becomes(make<OpE>("x").types({typeOf("y")})); }, "uses 'y'");
  // Only what stands behind a result can use it.
  expectRefusal([] { return match<OpD>("x").becomes(make<OpE>("y"), make<OpE>("x").as({"y"})); }, "uses 'y'");

  expectRefusal([] { return match<OpA>("x", attr("atr")).becomes("x"); },
                "'test.op_a' has no attribute 'atr'");
  expectRefusal([] { return match<OpD>("x").becomes(make<OpB>("x", attr("atr", i32(1)))); },
                "'test.op_b' has no attribute 'atr'");
  expectRefusal([] { return match<OpD>("x").becomes(make<OpB>("x", attr("attr"))); },
                "takes over the attribute 'attr', which 'test.op_d' does not have");
  expectRefusal([] { return match<OpD>("x", "y").becomes("x"); }, "'test.op_d' takes fewer operands");
  expectRefusal([] { return match<OpD>("x").becomes(make<OpE>("x", "x")); },
                "'test.op_e' takes fewer operands");

  expectRefusal([] { return match<OpD>("x"); }, "replaces fewer results than 'test.op_d' has");
  expectRefusal([] { return match<OpD>("x").becomes(make<OpE>("x").as({"y"})); }, "replaces fewer results");
  expectRefusal([] { return match<OpD>("x").becomes("x", "x"); }, "replaces more results");

  const NamedRule twins[] = {match<OpD>("x").becomes("x").named("Twin"),
                             match<OpE>("x").becomes("x").named("Twin")};
  EXPECT_DEATH(RuleSet{twins}, "'Twin' is the name of two rules");
}

}  // namespace
