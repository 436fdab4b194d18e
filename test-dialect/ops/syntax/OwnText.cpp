#include "test-dialect/ops/Constraints.h"

using namespace generator;

static const Definitions ownTextSyntax = [] {
  op("WrappingRegionOp", "wrapping_region")
      .result("", variadic(AnyType))
      .region("region", oneBlock)
      .traits(SingleBlock, implicitTerminator("TestReturnOp"))
      .ownText()
      .members(
          "/// Whether nothing but one operation, with its results, makes up the region.\n"
          "bool wrapsOneOperation();")
      .textNeeds("op.wrapsOneOperation()");
  op("PrettyPrintedRegionOp", "pretty_printed_region")
      .operand("", AnyType)
      .operand("", AnyType)
      .result("", AnyType)
      .region("region", oneBlock)
      .traits(SingleBlock, implicitTerminator("TestReturnOp"))
      .ownText()
      .members(
          "/// Whether the region is printed as a short text, without attributes.\n"
          "bool isSpecial();");
  op("PolyForOp", "polyfor")
      .region("region", oneBlock)
      .implements("OpAsmOpInterface", {"getAsmBlockArgumentNames"})
      .ownText()
      .textNeeds("haveIndexArguments(op.getRegion())");

  // Has no text of its own: the dialect's fallback functions read and print it.
  op("CustomFormatFallbackOp", "dialect_custom_format_fallback");

  op("OpWithDotInNameOp", "op.with_dot_in_name").form("attr-dict");
  AttributeConstraint operationName = StringAttr;
  operationName.text = AttributeText::OperationName;
  op("ParseCustomOperationNameAPI", "parse_custom_operation_name_api")
      .attribute("name", operationName)
      .form("`(` name `)` attr-dict");
  AttributeConstraint location = AnyAttr;
  location.text = AttributeText::Location;
  op("TestAttrWithLoc", "attr_with_loc")
      .attribute("loc", location)
      .attribute("value", AnyAttr)
      .form("`(` value no-space loc `)` attr-dict");
};
