/*
 * Checks that lines copied from a definition get #line directives for their place there, and that
 * the numbering then returns to the generated file.
 */
#include <gtest/gtest.h>

#include "generator/SourceWriter.h"

using namespace generator;

TEST(SourceWriter, LetsTheCompilerNameTheLinesOfDefinitions) {
  DefinitionLocation place;
  place.file = "ops/Lamps.cpp";
  place.line = 12;
  SourceWriter out;
  out.block("bool test() {", "}", [&] {
    out.lineFrom(place, "if ($0)\n  return false;", "isOff");
    out.lineFrom(place, "return isOn;");
  });
  out.line("int next;");
  EXPECT_EQ(completeLineDirectives(out.str(), "build/Lamps.cpp"), R"(bool test() {
#line 12 "../ops/Lamps.cpp"
  if (isOff)
    return false;
#line 12 "../ops/Lamps.cpp"
  return isOn;
#line 8 "../build/Lamps.cpp"
}
int next;
)");
}
