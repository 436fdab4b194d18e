#include "pyxo/rewrite/Inliner.h"

#include <gtest/gtest.h>

#include "dialect/TestDialect.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Parser.h"

using namespace pyxo;

namespace {

class InlinerTest : public testing::Test {
protected:
  InlinerTest() {
    context.allowUnregisteredDialects();
    context.getOrLoadDialect("test");
  }

  /// Inlines functions of which each has the body that `makeBody` gives for a call of the one before it.
  template <class MakeBody>
  void inlineFunctions(int count, const MakeBody &makeBody) {
    std::string text = "func.func @f0() { \"test.x\"() : () -> () \"test.return\"() : () -> () }\n";
    for (int i = 1; i <= count; ++i) {
      std::string call =
          "\"test.conversion_call_op\"() <{callee = @f" + std::to_string(i - 1) + "}> : () -> ()\n";
      text +=
          "func.func @f" + std::to_string(i) + "() {\n" + makeBody(call) + "\"test.return\"() : () -> () }\n";
    }
    module = parseSourceText(&context, "input", text);
    ASSERT_TRUE(module);
    inlineCalls(module.get());
    EXPECT_TRUE(succeeded(verify(module.get())));
  }

  static DialectRegistry makeRegistry() {
    DialectRegistry registry;
    test::registerTestDialect(registry);
    return registry;
  }

  PYXOContext context{makeRegistry()};
  OwnedOperation module;
};

/// Each function calls the next one twice, and the last ones are inlined first.
TEST_F(InlinerTest, StopsBeforeFunctionsGrowWithoutBounds) {
  inlineFunctions(60, [](const std::string &call) { return call + call; });
  size_t size = 0;
  module->walk([&](Operation *) { ++size; });
  EXPECT_GT(size, 10'000u);
  EXPECT_LT(size, 200'000u);
}

/// Each function holds the next one ten levels deep.
TEST_F(InlinerTest, StopsBeforeRegionsNestTooDeeply) {
  inlineFunctions(1000, [](std::string body) {
    for (int i = 0; i < 10; ++i)
      body = "\"test.x\"() ({\n" + body + "}) : () -> ()\n";
    return body;
  });
  size_t deepest = 0;
  module->walk([&](Operation *op) {
    size_t levels = 0;
    for (; op->getParentOp(); op = op->getParentOp())
      ++levels;
    deepest = std::max(deepest, levels);
  });
  EXPECT_GT(deepest, 100u);
  EXPECT_LT(deepest, 150u);
}

}  // namespace
