#pragma once

#include "pyxo/ir/Ranges.h"

namespace test {

/// Sets the types of the results.
inline dosk::LogicalResult inferAs(pyxo::TypeRange known, dosk::SmallVectorImpl<pyxo::Type> &types) {
  types.assign(known.begin(), known.end());
  return dosk::success();
}

}  // namespace test
