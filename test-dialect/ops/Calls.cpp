#include "test-dialect/ops/Constraints.h"

// Calls and functions.

using namespace generator;

static const Definitions calls = [] {
  op("TestCallOp", "call")
      .attribute("callee", FlatSymbolRefAttr)
      .operand("operands", variadic(AnyType))
      .result("", variadic(AnyType))
      .implements("SymbolUserOpInterface", {"verifySymbolUses"})
      .form("callee `(` operands `)` attr-dict `:` function-type(operands, results)");
  op("ConversionCallOp", "conversion_call_op")
      .operand("arg_operands", variadic(AnyType))
      .attribute("callee", SymbolRefAttr)
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .result("", variadic(AnyType))
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallOpInterface");
  function("ConversionFuncOp", "conversion_func_op").ownText();
  // Only the second group of operands is passed to the callee.
  op("CallWithSegmentsOp", "call_with_segments")
      .attribute("callee", FlatSymbolRefAttr)
      .operand("prefix", variadic(AnyType))
      .operand("args", variadic(AnyType))
      .operand("suffix", variadic(AnyType))
      .traits(AttrSizedOperandSegments)
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallOpInterface", {{"getArgOperands", "return getArgs();"},
                                      {"getArgOperandsMutable", "return getArgsMutable();"}})
      .form(
          "callee `(` prefix `:` type(prefix) `)` `(` args `:` type(args) `)` "
          "`(` suffix `:` type(suffix) `)` attr-dict");
  op("TestCallAndStoreOp", "call_and_store")
      .attribute("callee", SymbolRefAttr)
      .operand("address", memrefOf(AnyType))
      .operand("callee_operands", variadic(AnyType))
      .attribute("store_before_call", BoolAttr)
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .result("", variadic(AnyType))
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallOpInterface", {{"getArgOperands", "return getCalleeOperands();"},
                                      {"getArgOperandsMutable", "return getCalleeOperandsMutable();"}})
      .effect("Write", "address")
      .form("callee `(` callee_operands `)` `,` address attr-dict `:` function-type(operands, results)");
  op("TestCallOnDeviceOp", "call_on_device")
      .attribute("callee", SymbolRefAttr)
      .operand("forwarded_operands", variadic(AnyType))
      .operand("device", AnyType)
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .result("", variadic(AnyType))
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallOpInterface", {{"getArgOperands", "return getForwardedOperands();"},
                                      {"getArgOperandsMutable", "return getForwardedOperandsMutable();"}})
      .form("callee `(` forwarded_operands `)` `,` device attr-dict `:` function-type(operands, results)");
  // A function that is a value, like a closure.
  op("FunctionalRegionOp", "functional_region_op")
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .result("result", FunctionType)
      .region("body")
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallableOpInterface",
                  {{"getCallableRegion", "return (*this)->getNumRegions() ? &getBody() : nullptr;"},
                   {"getArgumentTypes", "return getType().getInputs();"},
                   {"getResultTypes", "return getType().getResults();"}});
};
