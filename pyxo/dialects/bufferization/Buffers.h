#pragma once

#include <functional>

#include "pyxo/interfaces/BufferizableOpInterface.h"
#include "pyxo/rewrite/PatternRewriter.h"

// Helpers for operations that replace themselves by an operation on buffers. As long as a tensor has users,
// it is represented by a cast of its buffer.

namespace pyxo::bufferization {

struct BufferizationOptions {
  /// The buffer type for a tensor type in a memory space; null if there is none. A null memory space means the
  /// default one.
  std::function<BufferLikeType(TensorLikeType type, Attribute memorySpace,
                               const BufferizationOptions &options)>
      convertTensorType;
};

/// The state of a bufferization. Operations only pass it on.
class BufferizationState {};

/// The buffer of a value. Fails without a message if the value has no buffer yet.
PYXO_EXPORT dosk::FailureOr<Value> getBuffer(RewriterBase &rewriter, Value value,
                                             const BufferizationOptions &options,
                                             const BufferizationState &state);
/// The type that the buffer of a value will have. The operation that defines the value decides first.
PYXO_EXPORT dosk::FailureOr<BufferLikeType> getBufferType(Value value, const BufferizationOptions &options,
                                                          const BufferizationState &state);
/// Replaces an operation by the buffers of its results.
PYXO_EXPORT void replaceOpWithBufferizedValues(RewriterBase &rewriter, Operation *op, ValueRange values);

/// Bufferizes all operations nested in `root` that implement BufferizableOpInterface, in order. Stops at the
/// first failure; earlier operations stay bufferized.
PYXO_EXPORT dosk::LogicalResult bufferizeAll(Operation *root, const BufferizationOptions &options);

}  // namespace pyxo::bufferization
