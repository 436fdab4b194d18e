#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  op("TerminatorOp", "finish").traits(IsTerminator);
  op("TestBranchOp", "br")
      .operand("targetOperands", variadic(AnyType))
      .successor("target")
      .implements("BranchOpInterface", {"getSuccessorOperands"})
      .traits(IsTerminator);
  op("TestCrashingReturnOp", "crashing_return")
      .operand("args", variadic(AnyType))
      .attribute("valid", optional(UnitAttr))
      .implements("RegionBranchTerminatorOpInterface", {"getMutableSuccessorOperands"})
      .traits(IsTerminator)
      .verifier()
      .form("(args^ `:` type(args))? attr-dict");

  // Tensors and buffers.
  op("TensorBasedOp", "tensor_based")
      .operand("input", rankedTensorOf(AnyType))
      .result("result", rankedTensorOf(AnyType))
      .form("`in` `(` input `:` type(input) `)` `->` type(result) attr-dict");
  op("TestAllocWithMultipleResults", "alloc_with_multiple_results")
      .result("index", Index)
      .result("memref", memrefOf(AnyType))
      .effect("Allocate", "memref")
      .form("attr-dict `:` type(index) `,` type(memref)");
  op("TestCreateMemrefOp", "create_memref_op").result("result", BufferLike);
  op("TestCreateTensorOp", "create_tensor_op")
      .result("result", TensorLike)
      .implements("BufferizableOpInterface", {{"bufferizesToMemoryRead", "return true;"},
                                              {"bufferizesToMemoryWrite", "return true;"},
                                              {"getAliasingValues", "return {};"},
                                              {"getAliasingOpOperands", "return {};"},
                                              "bufferize",
                                              "getBufferType"});
  op("TestDestinationStyleOp", "destination_style_op")
      .operand("inputs", variadic(AnyType))
      .operand("outputs", variadic(AnyType))
      .operand("other_operands", variadic(AnyType))
      .result("results", variadic(AnyType))
      .traits(AttrSizedOperandSegments)
      .implements("DestinationStyleOpInterface", {{"getDpsInitsMutable", "return getOutputsMutable();"}})
      .form(
          "attr-dict (`ins` `(` inputs^ `:` type(inputs) `)`)? (`outs` `(` outputs^ `:` type(outputs) `)`)? "
          "(`(` other_operands^ `:` type(other_operands) `)`)? (`->` type(results)^)?");

  const TypeConstraint integer = anyTypeOf({I32, dialectType("test::TestI32Type", "types/Compound.h")});
  op("TestAddIOp", "addi").operand("", integer).operand("", integer).result("", integer);
  op("TestAnotherTypeProducerOp", "another_type_producer").result("", AnyType);
  op("TestCSEOfSingleBlockOp", "cse_of_single_block_op")
      .operand("inputs", variadic(AnyType))
      .result("", variadic(AnyType))
      .region("region", RegionConstraint{"region with 1 blocks", 1})
      .traits(SingleBlock, implicitTerminator("RegionYieldOp"))
      .pure()
      .form("attr-dict `inputs` `(` inputs `)` region `:` type(inputs) `->` type(results)");

  // Attributes that text leaves out as long as they have their default.
  op("TestDefaultAttrPrintOp", "default_value_print")
      .attribute("value_with_default", I32Attr.withDefault("0"))
      .operand("operand", I32)
      .form("attr-dict operand");
  op("TestDefaultStrAttrHasValueOp", "has_str_value")
      .attribute("value", StringAttr.withDefault("\"\""))
      .form("attr-dict");
  op("TestDefaultStrAttrNoValueOp", "no_str_value").attribute("value", StringAttr).form("attr-dict");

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
  chainLink("TestCommutative2Op", "op_commutative2", 2, "result").traits(IsCommutative);
  chainLink("TestCommutativeOp", "op_commutative", 4, "result").traits(IsCommutative);
};
