#include <gtest/gtest.h>

#include "pyxo/text/Parser.h"
#include "tests/instances/TerseDialect.h"
#include "tests/unit/pyxo/CollectedErrors.h"

using namespace pyxo;

/// In "terse.day_set", a day must follow the keyword "also". Otherwise, the operation would be read without
/// the attribute for that day.
TEST(FormParser, RequiresTheCaseAfterAKeyword) {
  PYXOContext context;
  context.getOrLoadDialect<terse::TerseDialect>();
  CollectedErrors errors(context);
  EXPECT_TRUE(parseSourceText(&context, "source", "terse.day_set monday plus also friday"));
  EXPECT_FALSE(parseSourceText(&context, "source", "terse.day_set monday plus also"));
  EXPECT_EQ(errors, std::vector<std::string>{"expected keyword for days"});
}
