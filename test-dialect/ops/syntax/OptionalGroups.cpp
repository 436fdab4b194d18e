#include "generator/Definitions.h"

using namespace generator;

static const Definitions optionalGroupSyntax = [] {
  op("VariadicArgsTypesSplit", "variadic_args_types_split")
      .attribute("str", StringAttr)
      .operand("args", variadic(AnyType))
      .form("str (`,` args^)? attr-dict (`:` type(args)^)?");

  auto optionalValues = [](std::string className, std::string name) -> OperationDefinition & {
    return op(className, name)
        .operand("optional", optional(I64))
        .operand("variadic", variadic(I64))
        .result("optional_res", optional(I64))
        .traits(AttrSizedOperandSegments);
  };
  optionalValues("FormatOptionalOperandResultAOp", "format_optional_operand_result_a_op")
      .form("`(` optional `:` type(optional) `)` `:` type(optional_res) (`[` variadic^ `]`)? attr-dict");
  optionalValues("FormatOptionalOperandResultBOp", "format_optional_operand_result_b_op")
      .form("(`(` optional^ `:` type(optional) `)`)? `:` type(optional_res) (`[` variadic^ `]`)? attr-dict");

  auto optionalResults = [](std::string className, std::string name) -> OperationDefinition & {
    return op(className, name)
        .result("optional", optional(I64))
        .result("variadic", variadic(I64))
        .traits(AttrSizedResultSegments)
        .lossyText();
  };
  optionalResults("FormatOptionalResultAOp", "format_optional_result_a_op")
      .form("(`:` type(optional)^ `->` type(variadic))? attr-dict");
  optionalResults("FormatOptionalResultBOp", "format_optional_result_b_op")
      .form("(`:` type(optional) `->` type(variadic)^)? attr-dict");
  optionalResults("FormatOptionalResultCOp", "format_optional_result_c_op")
      .form("(`:` function-type(optional, variadic)^)? attr-dict");
  op("FormatOptionalResultDOp", "format_optional_result_d_op")
      .result("result", optional(F80))
      .form("(`:` type(result)^)? attr-dict");
};
