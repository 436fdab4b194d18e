#include "generator/Definitions.h"

using namespace generator;

static const Definitions types = [] {
  const std::string optionalInt = "std::optional<int>";
  const std::string functions = "dialect/TypeDirectives.h";

  type("TestTypeSpaceSType", "spaces")
      .named("TestTypeSpaces")
      .parameter("a", "int")
      .parameter("b", "int")
      .form("`<` space a newline `(` `)` no-space `(` `)` b `>`");
  type("TestTypeAPFloatType", "ap_float")
      .parameter("a", "dosk::APFloat", {.parser = "parseFloatOrZero", .printer = "printFloatUnlessZero"})
      .includeInSource(functions)
      .form("`<` a `>`");

  // The second directive reads as many numbers as the first one said.
  type("TestTypeCustomType", "custom_type")
      .parameter("a", "int")
      .parameter("b", optionalInt)
      .includeInSource(functions)
      .form("`<` custom SingleInt(a) no-space custom FillersAndInt(ref(a), b) `>`");
  type("TestTypeCustomSpacingType", "custom_type_spacing")
      .parameter("a", "int")
      .parameter("b", "int")
      .includeInSource(functions)
      .form("`<` custom SingleInt(a) custom SingleInt(b) `>`");
  type("TestTypeCustomStringType", "custom_type_string")
      .parameter("foo", "dosk::StringRef")
      .includeInSource(functions)
      .form("`<` custom RawQuotedString(foo) custom EchoedKeyword(ref(foo)) `>`");

  // What stands for nothing is looked for first.
  type("TestTypeElseAnchorType", "else_anchor").parameter("a", optionalInt).form("`<` (`?`)? : (a^) `>`");
  type("TestTypeElseAnchorStructType", "else_anchor_struct")
      .parameter("a", optionalInt)
      .parameter("b", optionalInt)
      .form("`<` (`?`)? : (struct(a, b)^) `>`");
};
