#include "test-dialect/ops/Constraints.h"

// Operations whose text is read and printed by hand-written functions in behaviour/LiteralText.cpp, and
// operations with custom directives. The operations in ops/syntax/ test forms and their elements.

using namespace generator;

static const Definitions text = [] {
  op("ParseB64BytesOp", "parse_b64")
      .attribute("b64", StringAttr)
      .ownText()
      .textNeeds("isUntyped(op.getB64Attr())");
  op("ParseIntegerLiteralOp", "parse_integer_literal")
      .result("results", variadic(Index))
      .ownText()
      .members(
          "/// With more results, the operation is printed in generic form: a few digits must not fill the "
          "memory.\n"
          "static constexpr unsigned mostResultsInText = 1 << 10;")
      .textNeeds("op->getNumResults() <= op.mostResultsInText");
  op("ParseWrappedKeywordOp", "parse_wrapped_keyword")
      .attribute("keyword", StringAttr)
      .ownText()
      .textNeeds("isUntyped(op.getKeywordAttr())");
  op("CustomDimensionListAttrOp", "custom_dimension_list_attr")
      .attribute("dimension_list", DenseI64ArrayAttr)
      .form("`dimension_list` `=` custom DimensionList(dimension_list) attr-dict");
  op("OptionalCustomAttrOp", "optional_custom_attr")
      .attribute("attr", optional(I1Attr))
      .form("attr-dict (custom OptionalCustomParser(attr)^)? : (`bar`)");

  // Custom directives that refer to earlier elements of the form.
  op("TestOpWithRegionRef", "dummy_op_with_region_ref")
      .region("region")
      .traits(NoTerminator)
      .form("region attr-dict custom DummyRegionRef(ref(region))");
  op("TestOpWithSuccessorRef", "dummy_op_with_successor_ref")
      .successor("successor")
      .form("successor attr-dict custom DummySuccessorRef(ref(successor))");
};
