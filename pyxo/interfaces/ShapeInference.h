#pragma once

#include <cstdint>

#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Ranges.h"

namespace pyxo {

/// The parts of a shaped type, before the type is created.
class ShapedTypeComponents {
public:
  /// An unranked shape.
  explicit ShapedTypeComponents(Type elementType = {}) : elementType(elementType) {}
  ShapedTypeComponents(dosk::ArrayRef<int64_t> dims, Type elementType = {}, Attribute attribute = {})
      : dims(dims.begin(), dims.end()), elementType(elementType), attribute(attribute), ranked(true) {}
  explicit ShapedTypeComponents(ShapedType type)
      : dims(type.getShape().begin(), type.getShape().end()),
        elementType(type.getElementType()),
        ranked(type.hasRank()) {}

  dosk::ArrayRef<int64_t> getDims() const { return dims; }
  bool hasRank() const { return ranked; }
  Type getElementType() const { return elementType; }
  Attribute getAttribute() const { return attribute; }

private:
  dosk::SmallVector<int64_t, 3> dims;
  Type elementType;
  Attribute attribute;
  bool ranked = false;
};

/// The operands from which the shapes of results are inferred. The type of each operand contains its shape.
class ValueShapeRange : public ValueRange {
public:
  using ValueRange::ValueRange;
  ValueShapeRange(ValueRange values) : ValueRange(values) {}
};

namespace detail {

/// Replaces the content of `types` by tensor types with these components, ranked or unranked.
PYXO_EXPORT void inferReturnTensorTypes(dosk::ArrayRef<ShapedTypeComponents> components,
                                        dosk::SmallVectorImpl<Type> &types);

}  // namespace detail

}  // namespace pyxo
