#pragma once

#include <functional>

#include "pyxo/interfaces/BufferizableOpInterface.h"
#include "pyxo/rewrite/PatternRewriter.h"

// What an operation calls when it puts its counterpart on buffers in its place. A tensor whose buffer is
// known is a cast of that buffer, for as long as somebody uses the tensor.

namespace pyxo::bufferization {

struct BufferizationOptions {
  /// The type of buffers for tensors of a type, in a memory space or, without one, in the default space.
  std::function<BufferLikeType(TensorLikeType type, Attribute memorySpace,
                               const BufferizationOptions &options)>
      convertTensorType;
};

/// What is known while a program is bufferized. Operations only pass it on.
class BufferizationState {};

/// The buffer that holds a value; silent when it has none yet.
PYXO_EXPORT dosk::FailureOr<Value> getBuffer(RewriterBase &rewriter, Value value,
                                             const BufferizationOptions &options,
                                             const BufferizationState &state);
/// The type that the buffer of a value will have: the operation that makes the value has the first say.
PYXO_EXPORT dosk::FailureOr<BufferLikeType> getBufferType(Value value, const BufferizationOptions &options,
                                                          const BufferizationState &state);
/// Gives the buffers of its results in place of an operation.
PYXO_EXPORT void replaceOpWithBufferizedValues(RewriterBase &rewriter, Operation *op, ValueRange values);

/// Puts all operations below one on buffers that know how, one after the other. Stops at the first that
/// fails; those before it keep their buffers.
PYXO_EXPORT dosk::LogicalResult bufferizeAll(Operation *root, const BufferizationOptions &options);

}  // namespace pyxo::bufferization
