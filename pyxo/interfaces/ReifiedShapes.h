#pragma once

#include "dosk/SmallVector.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

/// The sizes of each result, as attributes or as values of type `index`.
using ReifiedRankedShapedTypeDims = dosk::SmallVector<dosk::SmallVector<OpFoldResult, 6>, 1>;

}  // namespace pyxo
