#include "pyxo/rewrite/Inliner.h"

#include <gtest/gtest.h>

#include "dialect/TestDialect.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Parser.h"

using namespace pyxo;

/// Each function calls the next one twice, and the last ones are inlined first.
TEST(InlinerTest, StopsBeforeFunctionsGrowWithoutBounds) {
  DialectRegistry registry;
  test::registerTestDialect(registry);
  PYXOContext context(registry);
  context.allowUnregisteredDialects();
  context.getOrLoadDialect("test");

  std::string text = "func.func @f0() { \"x.a\"() : () -> () \"test.return\"() : () -> () }\n";
  for (int i = 1; i <= 60; ++i) {
    std::string call =
        "\"test.conversion_call_op\"() <{callee = @f" + std::to_string(i - 1) + "}> : () -> ()\n";
    text += "func.func @f" + std::to_string(i) + "() {\n" + call + call + "\"test.return\"() : () -> () }\n";
  }
  OwnedOperation module = parseSourceText(&context, "input", text);
  ASSERT_TRUE(module);
  inlineCalls(module.get());
  EXPECT_TRUE(succeeded(verify(module.get())));
  size_t size = 0;
  module->walk([&](Operation *) { ++size; });
  EXPECT_GT(size, 10'000u);
  EXPECT_LT(size, 200'000u);
}
