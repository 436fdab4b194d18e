#include "generator/Definitions.h"

using namespace generator;

static const Definitions typeInferenceSyntax = [] {
  // Types that a function of the class infers.

  const Method inferI16 = {"inferReturnTypes", "return inferAs(IntegerType::get(context, 16), types);"};
  op("FormatInferTypeOp", "format_infer_type")
      .result("result", AnyType)
      .implements("InferTypeOpInterface", {inferI16})
      .form("attr-dict");
  op("FormatInferType2Op", "format_infer_type2")
      .result("result", AnyType)
      .implements("InferTypeOpInterface", {inferI16})
      .form("attr-dict");

  const Method inferFromOperands = {"inferReturnTypes", "return inferAs(operands.getTypes(), types);"};
  op("FormatInferTypeAllOperandsAndTypesOp", "format_infer_type_all_operands_and_types")
      .operand("args", variadic(AnyType))
      .result("outs", variadic(AnyType))
      .implements("InferTypeOpInterface", {inferFromOperands})
      .form("`(` operands `)` attr-dict `:` type(operands)");
  op("FormatInferTypeAllOperandsAndTypesOneOperandOp", "format_infer_type_all_types_one_operand")
      .operand("args", variadic(AnyType))
      .result("outs", variadic(AnyType))
      .implements("InferTypeOpInterface", {inferFromOperands})
      .form("`(` args `)` attr-dict `:` type(operands)");
  op("FormatInferTypeAllOperandsAndTypesTwoOperandsOp", "format_infer_type_all_types_two_operands")
      .operand("args0", variadic(AnyType))
      .operand("args1", variadic(AnyType))
      .result("outs", variadic(AnyType))
      .implements("InferTypeOpInterface", {inferFromOperands})
      .form("`(` args0 `)` `(` args1 `)` attr-dict `:` type(operands)")
      .lossyText();
  op("FormatInferTypeAllTypesOp", "format_infer_type_all_types")
      .operand("args", variadic(AnyType))
      .result("outs", variadic(AnyType))
      .implements("InferTypeOpInterface", {inferFromOperands})
      .form("`(` operands `)` attr-dict `:` type(operands)");
  op("FormatInferTypeVariadicOperandsOp", "format_infer_type_variadic_operands")
      .operand("a", variadic(I32))
      .operand("b", variadic(I64))
      .result("outs", variadic(AnyType))
      .traits(AttrSizedOperandSegments)
      .implements("InferTypeOpInterface", {"inferReturnTypes"})
      .form("`(` a `:` type(a) `)` `(` b `:` type(b) `)` attr-dict");
  op("FormatInferTypeRegionsOp", "format_infer_type_regions")
      .region("region")
      .result("outs", variadic(AnyType))
      .implements("InferTypeOpInterface", {"inferReturnTypes"})
      .form("region attr-dict");

  // Types that are inferred from other types in the text.

  op("FormatInferVariadicTypeFromNonVariadic", "format_infer_variadic_type_from_non_variadic")
      .operand("args", variadic(AnyType))
      .result("result", AnyType)
      .traits(SameOperandsAndResultType)
      .form("args attr-dict `:` type(result)");
  op("FormatAllTypesMatchAttrOp", "format_all_types_match_attr")
      .attribute("value1", TypedAttr)
      .operand("value2", AnyType)
      .result("result", AnyType)
      .sameTypes({"value1", "value2", "result"})
      .form("attr-dict value1 `,` value2");
  op("FormatAllTypesMatchVarOp", "format_all_types_match_var")
      .operand("value1", AnyType)
      .operand("value2", AnyType)
      .result("result", AnyType)
      .sameTypes({"value1", "value2", "result"})
      .form("attr-dict value1 `,` value2 `:` type(value1)");
  op("FormatTypesMatchAttrOp", "format_types_match_attr")
      .attribute("value", TypedAttr)
      .result("result", AnyType)
      .typeFrom("result", "value", "result type matches constant")
      .form("attr-dict value");
  op("FormatTypesMatchContextOp", "format_types_match_context")
      .operand("value", AnyType)
      .result("result", AnyType)
      .typeFrom("result", "value", "tuple result type matches operand type",
                "TupleType::get(type.getContext(), {type})")
      .form("attr-dict value `:` type(value)");
  op("FormatTypesMatchVarOp", "format_types_match_var")
      .operand("value", AnyType)
      .result("result", AnyType)
      .typeFrom("result", "value", "result type matches operand")
      .form("attr-dict value `:` type(value)");
  op("FormatTypesMatchOptionalOp", "format_types_match_optional")
      .operand("optional", optional(AnyType))
      .result("result", optional(AnyType))
      .typesRelate("optional", "result", "optional type matches result")
      .form("(`(` optional^ `:` type(result) `)`)? attr-dict")
      .lossyText();
  op("FormatTypesMatchVariadicOp", "format_types_match_variadic")
      .operand("value", variadic(AnyType))
      .result("result", variadic(AnyType))
      .typesRelate("result", "value", "result type matches operand")
      .form("attr-dict value `:` type(value)");
};
