#pragma once

#include <cstdint>

#include "pyxo/dialects/tensor/TensorOps.h"

namespace pyxo::tensor {

/// The size of a dimension: an `index` attribute if the type states it, else the result of a new
/// "tensor.dim".
PYXO_EXPORT OpFoldResult getMixedSize(OpBuilder &builder, Location location, Value value, int64_t dimension);
/// The sizes of all dimensions.
PYXO_EXPORT dosk::SmallVector<OpFoldResult> getMixedSizes(OpBuilder &builder, Location location, Value value);

}  // namespace pyxo::tensor
