#include "generator/Definitions.h"

using namespace generator;

static const Definitions operandSyntax = [] {
  // Operations with the same two operands, but different forms. The type of `buildable` is inferred from its
  // constraint.
  auto twoOperands = [](std::string className, std::string name) -> OperationDefinition & {
    return op(className, name).operand("buildable", I64).operand("operand", memrefOf(AnyType));
  };
  twoOperands("FormatOperandAOp", "format_operand_a_op").form("operands `:` type(operands) attr-dict");
  twoOperands("FormatOperandBOp", "format_operand_b_op").form("operands `:` type(operand) attr-dict");
  twoOperands("FormatOperandCOp", "format_operand_c_op")
      .form("buildable `,` operand `:` type(operands) attr-dict");
  twoOperands("FormatOperandDOp", "format_operand_d_op")
      .form("buildable `,` operand `:` type(operand) attr-dict");
  twoOperands("FormatOperandEOp", "format_operand_e_op")
      .form("buildable `,` operand `:` type(buildable) `,` type(operand) attr-dict");

  op("FormatVariadicOperand", "format_variadic_operand")
      .operand("operand", variadic(I64))
      .form("operand `:` type(operand) attr-dict");
  op("FormatMultipleVariadicOperands", "format_multiple_variadic_operands")
      .operand("operand0", variadic(I64))
      .operand("operand1", variadic(AnyType))
      .traits(AttrSizedOperandSegments)
      .form("space `(` operand0 `)` `,` `(` operand1 `:` type(operand1) `)` attr-dict");
  op("FormatVariadicOfVariadicOperand", "format_variadic_of_variadic_operand")
      .operand("operand", variadicOfVariadic(I64, "operand_segments"))
      .attribute("operand_segments", DenseI32ArrayAttr)
      .form("operand `:` type(operand) attr-dict");
  op("FormatTwoVariadicOperandsNoBuildableTypeOp", "format_two_variadic_operands_no_buildable_type_op")
      .operand("a", variadic(AnyType))
      .operand("b", variadic(AnyType))
      .traits(AttrSizedOperandSegments)
      .form("`(` a `:` type(a) `)` `->` `(` b `:` type(b) `)` attr-dict");
};
