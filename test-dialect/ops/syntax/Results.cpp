#include "generator/Definitions.h"

using namespace generator;

static const Definitions resultSyntax = [] {
  // The same two results in different forms. The constraint of the first result allows only one type.
  auto twoResults = [](std::string className, std::string name) -> OperationDefinition & {
    return op(className, name).result("buildable_res", I64).result("result", memrefOf(AnyType));
  };
  twoResults("FormatResultAOp", "format_result_a_op").form("type(result) attr-dict");
  twoResults("FormatResultBOp", "format_result_b_op").form("type(results) attr-dict");
  twoResults("FormatResultCOp", "format_result_c_op").form("function-type(buildable_res, result) attr-dict");

  op("FormatVariadicResult", "format_variadic_result")
      .result("result", variadic(I64))
      .form("`:` type(result) attr-dict");
  op("FormatMultipleVariadicResults", "format_multiple_variadic_results")
      .result("result0", variadic(I64))
      .result("result1", variadic(AnyType))
      .traits(AttrSizedResultSegments)
      .form("`:` `(` type(result0) `)` `,` `(` type(result1) `)` attr-dict");
};
