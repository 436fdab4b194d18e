#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  op("TestInternalBranchOp", "internal_br")
      .operand("successOperands", variadic(AnyType))
      .operand("errorOperands", variadic(AnyType))
      .successor("successTarget")
      .successor("errorTarget")
      .traits(AttrSizedOperandSegments)
      .implements("BranchOpInterface", {"getSuccessorOperands"})
      .traits(IsTerminator);
  op("TestGraphLoopOp", "graph_loop")
      .operand("args", variadic(AnyType))
      .result("rets", variadic(AnyType))
      .region("body", RegionConstraint{"region with 1 blocks", 1})
      .traits(SingleBlock)
      .implements("LoopLikeOpInterface", {{"getLoopRegions", "return {&getBody()};"}})
      .noMemoryEffects()
      .implements("ConditionallySpeculatable")
      .traits(RecursivelySpeculatableImplTrait)
      .implements("RegionKindInterface")
      .traits(HasOnlyGraphRegion)
      .form("args body attr-dict `:` function-type(operands, results)");

  op("TestDummyMemrefOp", "dummy_memref_op").operand("input", BufferLike).result("output", BufferLike);
  op("TestDummyTensorOp", "dummy_tensor_op")
      .operand("input", TensorLike)
      .result("output", TensorLike)
      .implements("BufferizableOpInterface", {{"bufferizesToMemoryRead", "return true;"},
                                              {"bufferizesToMemoryWrite", "return true;"},
                                              "getAliasingValues",
                                              "getAliasingOpOperands",
                                              "bufferize",
                                              "getBufferType"});

  op("TestIncrementOp", "increment")
      .operand("value", IntegerOrIndexOrVectorOfThem)
      .result("result", IntegerOrIndexOrVectorOfThem)
      .implements("InferIntRangeInterface", {"inferResultRanges"})
      .noMemoryEffects()
      .sameTypes({"value", "result"})
      .form("attr-dict value `:` type(result)");

  // Pairs that patterns match in either order, and values that they ignore.
  chainLink("TestEitherHelperOpA", "either_helper_op_a", 1);
  chainLink("TestEitherHelperOpB", "either_helper_op_b", 1);
  op("TestEitherOpA", "either_op_a")
      .operand("", AnyInteger)
      .operand("", AnyInteger)
      .operand("", AnyInteger)
      .result("", I32);
  op("TestEitherOpB", "either_op_b").operand("", AnyInteger).operand("", AnyInteger).result("", I32);
  op("TestEitherOpC", "either_op_c")
      .attribute("attr", AnyI32Attr)
      .operand("", AnyInteger)
      .operand("", AnyInteger)
      .result("", I32);
  op("TestIgnoreArgMatchSrcOp", "ignore_arg_match_src")
      .operand("a", AnyType)
      .operand("b", AnyType)
      .operand("c", AnyType)
      .attribute("d", AnyAttr)
      .attribute("e", AnyAttr)
      .attribute("f", AnyAttr);
  op("TestIgnoreArgMatchDstOp", "ignore_arg_match_dst").operand("b", AnyType).attribute("f", AnyAttr);

  op("TestDialectCanonicalizerOp", "dialect_canonicalizable").result("result", I32);

  op("TestEffectsOpA", "op_with_effects_a")
      .operand("operands", variadic(memrefOf(AnyType)))
      .attribute("first", FlatSymbolRefAttr)
      .attribute("second", SymbolRefAttr)
      .attribute("optional_symbol", optional(SymbolRefAttr))
      .result("result", memrefOf(AnyType))
      .effect("Read", "operands")
      .effect("Read", "first")
      .effect("Write", "second")
      .effect("Read", "optional_symbol")
      .effect("Allocate", "result", "TestResource")
      .includeInSource("dialect/TestEffects.h");
  op("TestEffectsOpB", "op_with_effects_b")
      .effect("Write", "", "TestResource")
      .includeInSource("dialect/TestEffects.h");
  op("TestEffectsRead", "op_with_memread").result("result", AnyInteger).effect("Read");
  op("TestEffectsResult", "test_effects_result")
      .result("result", I32)
      .effect("Allocate", "result")
      .effect("Write", "result");
  op("TestEffectsWrite", "op_with_memwrite").effect("Write");

  op("TestIdempotentTraitBinaryOp", "op_idempotent_trait_binary")
      .operand("", I32)
      .operand("", I32)
      .result("result", I32)
      .traits(SameOperandsAndResultType)
      .noMemoryEffects()
      .traits(IsIdempotent);
  op("TestIdempotentTraitOp", "op_idempotent_trait")
      .operand("", I32)
      .result("result", I32)
      .traits(SameOperandsAndResultType)
      .noMemoryEffects()
      .traits(IsIdempotent);
};
