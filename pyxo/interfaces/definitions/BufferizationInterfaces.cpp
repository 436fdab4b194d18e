/*
 * Registers the interface through which operations on tensors take part in bufferization. One
 * group of methods answers questions for the analysis: which operands are read or written, and
 * which values may share a buffer. `resolveConflicts` then gets the finished analysis as const and
 * inserts copies, and `bufferize` rewrites the operation. `bufferize` isn't given the analysis, so
 * whatever was decided there has to reach it through the operations themselves or through the
 * state.
 */
#include "pyxo/interfaces/definitions/Definitions.h"

void defineBufferizationInterfaces(generator::InterfaceSet &interfaces) {
  // Reads, writes, aliasing, buffer types and `bufferize` itself have no default, so each
  // operation must answer for them. The defaults for the rest make definite claims: a value is
  // writable only if it is an OpResult, so a block argument isn't, and an operand must be
  // bufferized in place exactly if its tensor is unranked. The default of `resolveConflicts` goes
  // through the interface to `resolveTensorOpOperandConflicts`, so an operation that overrides the
  // first can still call the second for the common work and add its own steps.
  interfaces
      .op("pyxo::bufferization::BufferizableOpInterface",
          "An operation on tensors that can be replaced by one on buffers.")
      .include("pyxo/interfaces/BufferLikeType.h")
      .include("pyxo/interfaces/BufferAliasing.h")
      .include("pyxo/ir/BuiltinTypes.h")
      .forward("class RewriterBase")
      .method("bool", "bufferizesToAllocation", {{"Value", "value"}})
      .byDefault("false")
      .method("bool", "bufferizesToMemoryRead",
              {{"OpOperand &", "operand"}, {"const AnalysisState &", "state"}})
      .method("bool", "bufferizesToMemoryWrite",
              {{"OpOperand &", "operand"}, {"const AnalysisState &", "state"}})
      .method("bool", "bufferizesToElementwiseAccess",
              {{"const AnalysisState &", "state"}, {"dosk::ArrayRef<OpOperand *>", "operands"}})
      .byDefault("false")
      .method("bool", "resultBufferizesToMemoryWrite",
              {{"OpResult", "result"}, {"const AnalysisState &", "state"}})
      .byDefaultCalls("detail::defaultResultBufferizesToMemoryWrite")
      .method("bool", "mustBufferizeInPlace",
              {{"OpOperand &", "operand"}, {"const AnalysisState &", "state"}})
      .byDefault("isa<UnrankedTensorType>(operand.get().getType())")
      .method("AliasingValueList", "getAliasingValues",
              {{"OpOperand &", "operand"}, {"const AnalysisState &", "state"}})
      .says("The results that may share the operand's buffer.")
      .method("AliasingOpOperandList", "getAliasingOpOperands",
              {{"Value", "value"}, {"const AnalysisState &", "state"}})
      .method("dosk::LogicalResult", "resolveConflicts",
              {{"RewriterBase &", "rewriter"},
               {"const AnalysisState &", "analysis"},
               {"const BufferizationState &", "state"}})
      .says("Inserts copies of tensors that can't be written in place.")
      .byDefault("BufferizableOpInterface(self).resolveTensorOpOperandConflicts(rewriter, analysis, state)")
      .method("dosk::LogicalResult", "bufferize",
              {{"RewriterBase &", "rewriter"},
               {"const BufferizationOptions &", "options"},
               {"BufferizationState &", "state"}})
      .says("Replaces the operation by one on buffers.")
      .method("bool", "isWritable", {{"Value", "value"}, {"const AnalysisState &", "state"}})
      .byDefault("isa<OpResult>(value)")
      .method("bool", "isNotConflicting",
              {{"OpOperand *", "read"}, {"OpOperand *", "write"}, {"const AnalysisState &", "state"}})
      .byDefault("false")
      .method("dosk::LogicalResult", "verifyAnalysis", {{"const AnalysisState &", "state"}})
      .byDefault("dosk::success()")
      .method("dosk::FailureOr<BufferLikeType>", "getBufferType",
              {{"Value", "value"},
               {"const BufferizationOptions &", "options"},
               {"const BufferizationState &", "state"},
               {"dosk::SmallVector<Value, 6> &", "invocationStack"}})
      .method("bool", "isRepetitiveRegion", {{"unsigned", "index"}})
      .byDefaultCalls("detail::defaultIsRepetitiveRegion")
      .method("bool", "isParallelRegion", {{"unsigned", "index"}})
      .byDefault("false")
      .method("bool", "hasTensorSemantics")
      .byDefaultCalls("detail::defaultHasTensorSemantics")
      .method("bool", "supportsUnstructuredControlFlow")
      .byDefault("false")
      .method("dosk::LogicalResult", "resolveTensorOpOperandConflicts",
              {{"RewriterBase &", "rewriter"},
               {"const AnalysisState &", "analysis"},
               {"const BufferizationState &", "state"}})
      .says("The default implementation of `resolveConflicts`.")
      .byDefaultCalls();
}
