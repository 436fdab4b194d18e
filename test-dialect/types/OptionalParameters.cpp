/*
 * Defines types that cover the ways to leave out a parameter: in plain positions, in `params` and
 * `struct` lists, in groups with or without an alternative, and with default values.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions optionalParameterTypes = [] {
  const std::string optionalInt = "std::optional<int>";
  const std::string text = "dosk::StringRef";
  // The same type as `text`, but spelled from the global namespace for the declaration.
  const ParameterOptions asText = {.declaredType = "::dosk::StringRef"};

  // Only the second comma belongs to a group. The first one stays even if `a` is empty.
  type("TestTypeOptionalParamType", "optional_param")
      .parameter("a", optionalInt)
      .parameter("b", "int")
      .parameter("c", "std::optional<pyxo::Attribute>", {.declaredType = "std::optional<::pyxo::Attribute>"})
      .form("`<` a `,` b (`,` c^)? `>`");
  type("TestTypeOptionalParamsType", "optional_params")
      .parameter("a", optionalInt)
      .parameter("b", text, asText)
      .form("`<` params `>`");
  // The reverse order of the type above: the optional parameter comes last.
  type("TestTypeOptionalParamsAfterRequiredType", "optional_params_after")
      .parameter("a", text, asText)
      .parameter("b", optionalInt)
      .form("`<` params `>`");
  type("TestTypeOptionalStructType", "optional_struct")
      .parameter("a", optionalInt)
      .parameter("b", text, asText)
      .form("`<` struct(a, b) `>`");
  // Nothing is required here, so the list can be empty.
  type("TestTypeAllOptionalParamsType", "all_optional_params")
      .parameter("a", optionalInt)
      .parameter("b", optionalInt)
      .form("`<` params `>`");
  type("TestTypeAllOptionalStructType", "all_optional_struct")
      .parameter("a", optionalInt)
      .parameter("b", optionalInt)
      .form("`<` struct(a, b) `>`");
  // `a` follows either branch: with a = 3, the text has `(5) 3` if b is 5, and `x 3` if `b` is
  // empty.
  type("TestTypeOptionalGroupType", "optional_group")
      .parameter("a", "int")
      .parameter("b", optionalInt)
      .form("`<` (`(` b^ `)`)? : (`x`) a `>`");
  // `a` has a default, so leaving it out means 10 and not an empty value.
  type("TestTypeOptionalGroupParamsType", "optional_group_params")
      .parameter("a", optionalInt, {.defaultValue = "10"})
      .parameter("b", optionalInt)
      .form("`<` (`(` params^ `)`)? : (`x`) `>`");
  type("TestTypeOptionalGroupStructType", "optional_group_struct")
      .parameter("a", optionalInt)
      .parameter("b", optionalInt)
      .form("`<` (`(` struct(a, b)^ `)`)? : (`x`) `>`");
  // The default is C++ code, hence the inner quotes. The angle brackets are in the group and
  // vanish with the value.
  type("TestTypeOptionalStringType", "optional_type_string")
      .parameter("str", text, {.defaultValue = "\"default\"", .declaredType = "::dosk::StringRef"})
      .form("(`<` str^ `>`)?");
  type("TestTypeOptionalValueTypeType", "optional_value_type")
      .parameter("value", optionalInt)
      .form("(`<` value^ `>`)?");
  // The angle brackets are outside the group, so `<>` remains and stands for a 32-bit integer.
  type("TestTypeDefaultValuedTypeType", "default_valued_type")
      .parameter("type", "pyxo::IntegerType", {.defaultValue = "IntegerType::get(context, 32)"})
      .form("`<` (`(` type^ `)`)? `>`");
};
