/*
 * Describes test attributes whose format strings use struct(...), which writes parameters as named
 * fields. The option sets at the top are shared by several parameters, so a change to one of them
 * affects more than one attribute. What differs between the attributes is mainly where a list
 * stands among the fields and whether it may be absent.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions structAttributes = [] {
  const ParameterOptions integers = {.declaredType = "::dosk::ArrayRef<int>"};
  const ParameterOptions longIntegers = {.declaredType = "::dosk::ArrayRef<int64_t>"};
  // The option sets build on each other by copying: this one adds square brackets to longIntegers,
  // and optionalIntegers adds optionality to this one. Settings must be made before the next copy
  // is taken.
  ParameterOptions longIntegersInSquares = longIntegers;
  longIntegersInSquares.isInSquares = true;
  ParameterOptions optionalIntegers = longIntegersInSquares;
  optionalIntegers.isOptional = true;

  // Only two and four are named fields; the other parameters stand at fixed places between literal
  // colons, commas and brackets. The brackets around six come from the format string, so its
  // options don't ask for them.
  attribute("TestAttrWithFormatAttr", "attr_with_format")
      .parameter("one", "int64_t")
      .parameter("two", "std::string")
      .parameter("three", "pyxo::IntegerAttr", {.declaredType = "::pyxo::IntegerAttr"})
      .parameter(
          "four", "dosk::ArrayRef<int>",
          {.declaredType = "::dosk::ArrayRef<int>", .parser = "parseIntArray", .printer = "printIntArray"})
      .parameter("five", "uint64_t")
      .parameter("six", "dosk::ArrayRef<int>", integers)
      .parameter(
          "arrayOfAttrWithTypeBuilderAttr", "dosk::ArrayRef<test::AttrWithTypeBuilderAttr>",
          {.declaredType = "::dosk::ArrayRef<AttrWithTypeBuilderAttr>", .printer = "printTypedIntegers"})
      .verifier()
      .form(
          "`<` one `:` struct(two, four) `:` three `:` five `:` `[` six `]` `,` `[` "
          "arrayOfAttrWithTypeBuilderAttr `]` "
          "`>`");

  attribute("TestAttrArrayRefStructAttr", "arr_struct")
      .parameter("elements", "dosk::ArrayRef<int64_t>", longIntegersInSquares)
      .parameter("count", "int64_t")
      .form("`<` struct(elements, count) `>`");
  // The list is the last field here, so its commas can't be confused with the one before a next
  // field, and it needs no brackets. In arr_struct the count follows the list, so brackets mark
  // its end.
  attribute("TestAttrArrayRefStructLastAttr", "arr_struct_last")
      .parameter("count", "int64_t")
      .parameter("elements", "dosk::ArrayRef<int64_t>", longIntegers)
      .form("`<` struct(count, elements) `>`");
  attribute("TestAttrOptArrayRefStructAttr", "opt_arr_struct")
      .parameter("elements", "dosk::ArrayRef<int64_t>", optionalIntegers)
      .parameter("count", "int64_t")
      .form("`<` struct(elements, count) `>`");

  attribute("TestAttrSelfTypeParameterStructFormatAttr", "attr_self_type_struct_format")
      .parameter("a", "int")
      .selfType()
      .form("`<` struct(a) `>`");
  attribute("TestCustomStructAttr", "custom_struct")
      .named("TestCustomStructAttr")
      .parameter("type_str", "pyxo::StringAttr")
      .parameter("value", "int64_t")
      .parameter("opt_value", "pyxo::ArrayAttr", {.isOptional = true})
      .form("`<` struct(type_str, custom DynamicIndex(value), custom IntegerOrArray(opt_value)) `>`");
};
