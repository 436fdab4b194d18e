#pragma once

#include "dosk/ArrayRef.h"
#include "dosk/SmallVector.h"
#include "pyxo/ir/Ranges.h"

namespace pyxo {

/// What is known of a shaped type before anybody has decided which kind of type it is.
class ShapedTypeComponents {
public:
  /// A type without rank.
  explicit ShapedTypeComponents(Type elementType = {}) : elementType(elementType) {}
  ShapedTypeComponents(dosk::ArrayRef<int64_t> sizes, Type elementType = {}, Attribute attribute = {})
      : sizes(sizes.begin(), sizes.end()), elementType(elementType), attribute(attribute), ranked(true) {}

  bool hasRank() const { return ranked; }
  dosk::ArrayRef<int64_t> getDims() const { return sizes; }
  Type getElementType() const { return elementType; }
  /// More about the type, such as a tensor's encoding; may be null.
  Attribute getAttribute() const { return attribute; }

private:
  dosk::SmallVector<int64_t, 3> sizes;
  Type elementType;
  Attribute attribute;
  bool ranked = false;
};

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
