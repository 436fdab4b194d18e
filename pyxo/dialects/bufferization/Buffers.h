#pragma once

#include <functional>

#include "pyxo/interfaces/BufferizableOpInterface.h"
#include "pyxo/rewrite/PatternRewriter.h"

// Helpers for operations that replace themselves by an operation on buffers. As long as a tensor has users,
// it is represented by a cast of its buffer.

namespace pyxo::bufferization {

struct BufferizationOptions {
  /// Returns the buffer type for a tensor type and a memory space, or null if there is no such buffer type.
  /// If `memorySpace` is null, the buffer is in the default memory space.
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
/// Returns the type that the buffer of a value will have. If the operation that defines the value implements
/// BufferizableOpInterface, it chooses the type.
PYXO_EXPORT dosk::FailureOr<BufferLikeType> getBufferType(Value value, const BufferizationOptions &options,
                                                          const BufferizationState &state);
/// Replaces an operation by the buffers of its results.
PYXO_EXPORT void replaceOpWithBufferizedValues(RewriterBase &rewriter, Operation *op, ValueRange values);

/// Bufferizes all operations nested in `root` that implement BufferizableOpInterface, in order. Stops at the
/// first failure; earlier operations stay bufferized.
PYXO_EXPORT dosk::LogicalResult bufferizeAll(Operation *root, const BufferizationOptions &options);

}  // namespace pyxo::bufferization
