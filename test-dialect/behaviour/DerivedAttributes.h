#pragma once

#include <cstdint>

#include "pyxo/interfaces/ShapedType.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Ranges.h"

namespace test {

/// The number of values in `inits` for each element of `transforms`; 0 if `transforms` has no elements.
inline uint32_t countInitsPerTransform(pyxo::ValueRange inits, pyxo::DenseIntElementsAttr transforms) {
  int64_t count = transforms ? transforms.getNumElements() : 0;
  return count == 0 ? 0 : static_cast<uint32_t>(static_cast<int64_t>(inits.size()) / count);
}

/// The number of elements in a shaped value; 0 if the value is null or not shaped.
inline int64_t countElements(pyxo::Value value) {
  auto type = pyxo::dyn_cast<pyxo::ShapedType>(value.getType());
  return type ? type.getNumElements() : 0;
}

}  // namespace test
