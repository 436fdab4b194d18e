/*
 * Defines test types for the generator whose parameters are restricted, by a condition on one
 * parameter or a predicate over several, or have various C++ types. Conditions and predicates are
 * C++ expressions held as text, and the option sets at the top are shared by several types.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions checkedTypes = [] {
  const ParameterOptions anyType = {.declaredType = "::pyxo::Type"};
  // In the condition, `value` is the parameter being tested. Signless i16 and i32 pass, i64
  // doesn't. The summary repeats the condition in words, so change both together.
  const ParameterOptions integerOf16Or32Bits = {
      .declaredType = "::pyxo::Type",
      .condition = "value.isSignlessInteger(16) || value.isSignlessInteger(32)",
      .summary = "16-bit signless integer or 32-bit signless integer",
  };
  const ParameterOptions numbers = {.declaredType = "::dosk::ArrayRef<int64_t>"};

  type("TestTypeVerificationType", "type_verification")
      .parameter("param", "pyxo::Type", integerOf16Or32Bits)
      .form("`<` param `>`");
  // The parameter is unsigned, so 0 is the one value that fails.
  type("TestTypePredTraitType", "type_pred_trait")
      .parameter("value", "unsigned")
      .predicate("value must be positive", "value > 0")
      .form("`<` value `>`");
  // Equal values pass: 4 with minimum 4 holds, 3 with minimum 4 doesn't.
  type("TestTypePredTraitMultiParamType", "type_pred_trait_multi")
      .parameter("value", "unsigned")
      .parameter("minValue", "unsigned")
      .predicate("value must be at least min", "value >= minValue")
      .form("`<` value `,` minValue `>`");
  // Joins a predicate over two parameters with a condition on a third: count 2 with elements 5 and
  // 6 and type i32 meets both.
  type("TestTypePredTraitCombinedType", "type_pred_trait_combined")
      .parameter("count", "unsigned")
      .parameter("elements", "dosk::ArrayRef<int64_t>", numbers)
      .parameter("elementType", "pyxo::Type", integerOf16Or32Bits)
      .predicate("count must match number of elements", "count == elements.size()")
      .form("`<` count `,` `[` elements `]` `,` elementType `>`");

  // Types whose parameters have various C++ types.
  type("TestTypeWithFormatType", "type_with_format")
      .parameter("one", "int64_t")
      .parameter("two", "std::string")
      .parameter("three", "pyxo::Attribute", {.declaredType = "::pyxo::Attribute"})
      .form("`<` one `,` struct(three, two) `>`");
  type("TestTypeNoParserType", "no_parser")
      .parameter("one", "uint32_t")
      .parameter("two", "dosk::ArrayRef<int64_t>", numbers)
      .parameter("three", "dosk::StringRef", {.declaredType = "::dosk::StringRef"})
      .parameter("four", "test::CustomParam",
                 {.declaredType = "::test::CustomParam", .header = "test-dialect/behaviour/Checked.h"})
      .form("`<` one `,` `[` two `]` `,` three `,` four `>`");
};
