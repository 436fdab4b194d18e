#include "pyxo/interfaces/ShapedType.h"

#include <algorithm>

namespace pyxo {

int64_t ShapedType::getNumElements(dosk::ArrayRef<int64_t> shape) {
  // Sizes come from the text of a program: their product wraps.
  uint64_t count = 1;
  bool hasDynamicSize = false;
  for (int64_t size : shape) {
    if (isDynamic(size))
      hasDynamicSize = true;
    else
      count *= static_cast<uint64_t>(size);
  }
  return hasDynamicSize && count != 0 ? kDynamic : static_cast<int64_t>(count);
}

bool ShapedType::hasStaticShape() const {
  dosk::ArrayRef<int64_t> shape = getShape();
  return hasRank() && std::none_of(shape.begin(), shape.end(), isDynamic);
}

}  // namespace pyxo
