/*
 * Defines types whose text form needs spacing elements, hand-written parse and print functions, or
 * an anchor in the second branch of a group. A form refers to parameters by name, so the two must
 * be changed together.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions customFormatTypes = [] {
  const std::string optionalInt = "std::optional<int>";

  type("TestTypeSpaceSType", "spaces")
      .named("TestTypeSpaces")
      .parameter("a", "int")
      .parameter("b", "int")
      .form("`<` space a newline `(` `)` no-space `(` `)` b `>`");
  // The form shows a plain `a`; the two functions come in through the parameter's options.
  type("TestTypeAPFloatType", "ap_float")
      .parameter("a", "dosk::APFloat", {.parser = "parseFloatOrZero", .printer = "printFloatUnlessZero"})
      .form("`<` a `>`");

  // `FillersAndInt` skips `a` integers, then reads `b`.
  type("TestTypeCustomType", "custom_type")
      .parameter("a", "int")
      .parameter("b", optionalInt)
      .form("`<` custom SingleInt(a) no-space custom FillersAndInt(ref(a), b) `>`");
  type("TestTypeCustomSpacingType", "custom_type_spacing")
      .parameter("a", "int")
      .parameter("b", "int")
      .form("`<` custom SingleInt(a) custom SingleInt(b) `>`");
  // `ref(foo)` passes on the value that the first element has read, so `RawQuotedString(foo)` must
  // come first.
  type("TestTypeCustomStringType", "custom_type_string")
      .parameter("foo", "dosk::StringRef")
      .form("`<` custom RawQuotedString(foo) custom EchoedKeyword(ref(foo)) `>`");

  // The second branch has the anchor (`^`). The parser takes the first branch if the text has a "?".
  type("TestTypeElseAnchorType", "else_anchor").parameter("a", optionalInt).form("`<` (`?`)? : (a^) `>`");
  // Here the anchor covers `a` and `b` together.
  type("TestTypeElseAnchorStructType", "else_anchor_struct")
      .parameter("a", optionalInt)
      .parameter("b", optionalInt)
      .form("`<` (`?`)? : (struct(a, b)^) `>`");
};
