/*
 * Moves two test operations from tensors to buffers and tells the bufferization analysis which
 * values share memory. Both bufferize methods first find the buffer type of their result, then
 * create the operation on buffers and put its results in place of the old ones. The type comes
 * from the converter in the options, by way of convertType.
 */
#include "test-dialect/ops/Buffers.h"
#include "pyxo/dialects/bufferization/Buffers.h"

// Bufferization: operations on tensors, and the operations on buffers that replace them.

using namespace pyxo;
using namespace pyxo::bufferization;

namespace test {

void ReadBufferOp::getEffects(dosk::SmallVectorImpl<MemoryEffects::EffectInstance> &effects) {
  if (getOperation()->getNumOperands() > 0)
    effects.emplace_back(MemoryEffects::Read::get(), &getOperation()->getOpOperand(0));
  // The write names no operand and is reported even if there are none, while the read is tied to
  // operand 0.
  effects.emplace_back(MemoryEffects::Write::get());
}

/// The buffer type that the options choose for the tensor type of a value.
static dosk::FailureOr<BufferLikeType> convertType(Value value, const BufferizationOptions &options) {
  auto tensorType = dyn_cast<TensorLikeType>(value.getType());
  // Fails for a value that isn't a tensor, and if the options hold no converter, which must not be
  // called when empty.
  if (!tensorType || !options.convertTensorType)
    return dosk::failure();
  return options.convertTensorType(tensorType, Attribute(), options);
}

dosk::FailureOr<BufferLikeType> TestCreateTensorOp::getBufferType(Value value,
                                                                  const BufferizationOptions &options,
                                                                  const BufferizationState &,
                                                                  dosk::SmallVector<Value, 6> &) {
  return convertType(value, options);
}

dosk::LogicalResult TestCreateTensorOp::bufferize(RewriterBase &rewriter, const BufferizationOptions &options,
                                                  BufferizationState &state) {
  // The namespace is needed: inside this method, the plain name would find the member
  // getBufferType, which takes other arguments.
  dosk::FailureOr<BufferLikeType> type = bufferization::getBufferType((*this)->getResult(0), options, state);
  if (failed(type))
    return dosk::failure();
  auto buffer = TestCreateMemrefOp::create(rewriter, getLoc(), *type);
  replaceOpWithBufferizedValues(rewriter, *this, buffer->getResults());
  return dosk::success();
}

/// Operand and result share their memory. They are equivalent if their types are equal.
static BufferRelation relate(Operation *op) {
  // Reads operand 0 and result 0, so callers must be sure that both exist. With tensor<4xf32> on
  // both sides the relation is Equivalent; with tensor<4xf32> in and tensor<?xf32> out it is
  // Unknown.
  return op->getOperand(0).getType() == op->getResult(0).getType() ? BufferRelation::Equivalent
                                                                   : BufferRelation::Unknown;
}

AliasingValueList TestDummyTensorOp::getAliasingValues(OpOperand &, const AnalysisState &) {
  return {{(*this)->getResult(0), relate(*this)}};
}

AliasingOpOperandList TestDummyTensorOp::getAliasingOpOperands(Value value, const AnalysisState &) {
  // Only result 0 shares memory with an operand. The count is checked before relate and
  // getOpOperand read operand 0.
  if (value != (*this)->getResult(0) || (*this)->getNumOperands() == 0)
    return {};
  return {{&(*this)->getOpOperand(0), relate(*this)}};
}

dosk::FailureOr<BufferLikeType> TestDummyTensorOp::getBufferType(Value value,
                                                                 const BufferizationOptions &options,
                                                                 const BufferizationState &,
                                                                 dosk::SmallVector<Value, 6> &) {
  return convertType(value, options);
}

dosk::LogicalResult TestDummyTensorOp::bufferize(RewriterBase &rewriter, const BufferizationOptions &options,
                                                 BufferizationState &state) {
  // Both the input buffer and the result type can fail to be found. The buffer operation is
  // created only after both are known, so a failure leaves this operation unreplaced.
  dosk::FailureOr<Value> input = getBuffer(rewriter, (*this)->getOperand(0), options, state);
  if (failed(input))
    return dosk::failure();
  dosk::FailureOr<BufferLikeType> type = bufferization::getBufferType((*this)->getResult(0), options, state);
  if (failed(type))
    return dosk::failure();
  auto buffer = TestDummyMemrefOp::create(rewriter, getLoc(), *type, *input);
  replaceOpWithBufferizedValues(rewriter, *this, buffer->getResults());
  return dosk::success();
}

}  // namespace test
