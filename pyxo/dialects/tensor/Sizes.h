#pragma once

#include <cstdint>

#include "pyxo/dialects/tensor/TensorOps.h"

namespace pyxo::tensor {

/// The size of a dimension: an `index` attribute where the type tells, else the value of a new "tensor.dim".
PYXO_EXPORT OpFoldResult getMixedSize(OpBuilder &builder, Location location, Value value, int64_t dimension);
/// The same for every dimension.
PYXO_EXPORT dosk::SmallVector<OpFoldResult> getMixedSizes(OpBuilder &builder, Location location, Value value);

}  // namespace pyxo::tensor
