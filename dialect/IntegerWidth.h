#pragma once

#include "pyxo/ir/BuiltinTypes.h"

namespace test {

/// The bits in which an integer of a type, or an element of it, is kept; 0 when it is none.
inline unsigned getIntegerWidth(pyxo::Type type) {
  pyxo::Type element = pyxo::getElementTypeOrSelf(type);
  return element.isIndex() ? 64 : element.isInteger() ? element.getIntOrFloatBitWidth() : 0;
}

}  // namespace test
