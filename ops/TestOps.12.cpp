#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("TerminatorOp", "finish").traits(IsTerminator);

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
  op("TestCallOp", "call")
      .attribute("callee", FlatSymbolRefAttr)
      .operand("operands", variadic(AnyType))
      .result("", variadic(AnyType))
      .implements("SymbolUserOpInterface", {"verifySymbolUses"})
      .form("callee `(` operands `)` attr-dict `:` function-type(operands, results)");

  op("TestCastOp", "cast").operand("", variadic(AnyType)).result("result", AnyType);
  op("TestCommutative2Op", "op_commutative2")
      .operand("", I32)
      .operand("", I32)
      .result("result", I32)
      .traits(IsCommutative);
  op("TestCommutativeOp", "op_commutative")
      .operand("", I32)
      .operand("", I32)
      .operand("", I32)
      .operand("", I32)
      .result("result", I32)
      .traits(IsCommutative);
};
