#pragma once

#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Ranges.h"

namespace pyxo {

/// Operands as shape inference sees them: their types tell their shapes.
class ValueShapeRange : public ValueRange {
public:
  using ValueRange::ValueRange;
  ValueShapeRange(ValueRange values) : ValueRange(values) {}
};

namespace detail {

/// Tensor types, ranked or not, from components.
PYXO_EXPORT void inferReturnTensorTypes(dosk::ArrayRef<ShapedTypeComponents> components,
                                        dosk::SmallVectorImpl<Type> &types);

}  // namespace detail

}  // namespace pyxo
