#include "test-dialect/ops/Constraints.h"

// Names that operations and types suggest for blocks, block arguments and results.

using namespace generator;

static const Definitions naming = [] {
  op("AsmBlockNameOp", "block_names")
      .region("body")
      .implements("OpAsmOpInterface", {"getAsmBlockNames"})
      .form("regions attr-dict-with-keyword");
  op("AsmInterfaceOp", "asm_interface_op")
      .result("", AnyType)
      .result("", variadic(AnyType))
      .result("", AnyType)
      .implements("OpAsmOpInterface", {"getAsmResultNames"});
  op("CustomResultsNameOp", "custom_result_name")
      .operand("optional", variadic(AnyInteger))
      .attribute("names", StringArrayAttr)
      .result("r", variadic(AnyInteger))
      .implements("OpAsmOpInterface", {"getAsmResultNames"});
  op("StringAttrPrettyNameOp", "string_attr_pretty_name")
      .attribute("names", StringArrayAttr)
      .result("result", variadic(I32))
      .implements("OpAsmOpInterface", {"getAsmResultNames"})
      .ownText()
      // The text contains the number of results, but not their types. The parser refuses short texts that
      // stand for many results.
      .textNeeds("op->getNumResults() <= 64");
  // Names that come from the type: requested by the operation, or by the framework.
  op("ResultNameFromTypeOp", "result_name_from_type")
      .result("", AnyType)
      .implements("OpAsmOpInterface", {"getAsmResultNames"});
  op("ResultNameFromTypeInterfaceOp", "result_name_from_type_interface")
      .result("", variadic(AnyType))
      .implements("OpAsmOpInterface");
  op("BlockArgumentNameFromTypeOp", "block_argument_name_from_type")
      .region("body")
      .implements("OpAsmOpInterface", {"getAsmBlockArgumentNames"})
      .form("regions attr-dict-with-keyword");
  op("BlockArgumentNameFromTypeInterfaceOp", "block_argument_name_from_type_interface")
      .region("body")
      .implements("OpAsmOpInterface")
      .form("regions attr-dict-with-keyword");
  // An operation that suggests no names itself.
  op("AsmDialectInterfaceOp", "asm_dialect_interface_op").result("", AnyType);

  // Inside its region, the names of the dialect's operations are printed without the prefix "test.".
  op("DefaultDialectOp", "default_dialect")
      .region("body")
      .implements("OpAsmOpInterface", {{"getDefaultDialect", "return \"test\";"}})
      .form("regions attr-dict-with-keyword");
};
