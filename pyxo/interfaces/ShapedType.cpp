#include "pyxo/interfaces/ShapedType.h"

#include <algorithm>

namespace pyxo {

int64_t ShapedType::getNumElements(dosk::ArrayRef<int64_t> shape) {
  if (std::find(shape.begin(), shape.end(), 0) != shape.end())
    return 0;
  if (std::any_of(shape.begin(), shape.end(), isDynamic))
    return kDynamic;
  // Clamps the number of elements on overflow, because a product that wraps around could become 0.
  int64_t count = 1;
  for (int64_t size : shape)
    if (__builtin_mul_overflow(count, size, &count))
      return std::numeric_limits<int64_t>::max();
  return count;
}

bool ShapedType::hasStaticShape() const {
  dosk::ArrayRef<int64_t> shape = getShape();
  return hasRank() && std::none_of(shape.begin(), shape.end(), isDynamic);
}

}  // namespace pyxo
