#include "test-dialect/ops/Constraints.h"

// Memory: effects on buffers, bufferization of tensors, and memory layouts.

using namespace generator;

static const Definitions buffers = [] {
  op("BufferBasedOp", "buffer_based")
      .operand("input", rankedOrUnrankedMemrefOf(AnyType))
      .operand("output", rankedOrUnrankedMemrefOf(AnyType))
      .effect("Read", "input")
      .effect("Write", "output")
      .form("`in` `(` input `:` type(input) `)` `out` `(` output `:` type(output) `)` attr-dict");
  op("RegionBufferBasedOp", "region_buffer_based")
      .operand("input", rankedOrUnrankedMemrefOf(AnyType))
      .operand("output", rankedOrUnrankedMemrefOf(AnyType))
      .region("region")
      .traits(SingleBlock, implicitTerminator("RegionYieldOp"))
      .effect("Read", "input")
      .effect("Write", "output")
      .form("`in` `(` input `:` type(input) `)` `out` `(` output `:` type(output) `)` region attr-dict");
  op("TensorBasedOp", "tensor_based")
      .operand("input", rankedTensorOf(AnyType))
      .result("result", rankedTensorOf(AnyType))
      .form("`in` `(` input `:` type(input) `)` `->` type(result) attr-dict");
  op("CopyOp", "copy")
      .operand("source", rankedOrUnrankedMemrefOf(AnyType))
      .operand("target", rankedOrUnrankedMemrefOf(AnyType))
      .effect("Read", "source")
      .effect("Write", "target")
      .form("`(` source `,` target `)` `:` `(` type(source) `,` type(target) `)` attr-dict");
  op("ForwardBufferOp", "forward_buffer")
      .operand("buffer", rankedOrUnrankedMemrefOf(AnyType))
      .result("result", rankedOrUnrankedMemrefOf(AnyType))
      .pure();
  // Reads the buffer, and has a write effect on no particular value.
  op("ReadBufferOp", "read_buffer")
      .operand("buffer", rankedOrUnrankedMemrefOf(AnyType))
      .implements("MemoryEffectOpInterface", {"getEffects"});
  op("TestAllocWithMultipleResults", "alloc_with_multiple_results")
      .result("index", Index)
      .result("memref", memrefOf(AnyType))
      .effect("Allocate", "memref")
      .form("attr-dict `:` type(index) `,` type(memref)");

  // Tensor operations, and the buffer operations that replace them in bufferization.
  op("TestCreateTensorOp", "create_tensor_op")
      .result("result", TensorLike)
      .implements("BufferizableOpInterface", {{"bufferizesToMemoryRead", "return true;"},
                                              {"bufferizesToMemoryWrite", "return true;"},
                                              {"getAliasingValues", "return {};"},
                                              {"getAliasingOpOperands", "return {};"},
                                              "bufferize",
                                              "getBufferType"});
  op("TestCreateMemrefOp", "create_memref_op").result("result", BufferLike);
  op("TestDummyTensorOp", "dummy_tensor_op")
      .operand("input", TensorLike)
      .result("output", TensorLike)
      .implements("BufferizableOpInterface", {{"bufferizesToMemoryRead", "return true;"},
                                              {"bufferizesToMemoryWrite", "return true;"},
                                              "getAliasingValues",
                                              "getAliasingOpOperands",
                                              "bufferize",
                                              "getBufferType"});
  op("TestDummyMemrefOp", "dummy_memref_op").operand("input", BufferLike).result("output", BufferLike);

  // Operations that forbid or allow normalizing the layout maps of their memrefs.
  const TypeConstraint buffer = memrefOf(AnyType);
  op("OpNonNorm", "op_nonnorm").operand("X", buffer).operand("Y", buffer);
  op("OpNorm", "op_norm").operand("X", buffer).operand("Y", buffer).traits(MemRefsNormalizable);
  op("OpNormRet", "op_norm_ret")
      .operand("X", buffer)
      .result("Y", buffer)
      .result("Z", buffer)
      .traits(MemRefsNormalizable);
};
