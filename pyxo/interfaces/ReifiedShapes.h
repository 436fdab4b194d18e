#pragma once

#include "dosk/SmallVector.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

/// For each result, the sizes of its dimensions: attributes, or values of type `index`.
using ReifiedRankedShapedTypeDims = dosk::SmallVector<dosk::SmallVector<OpFoldResult, 6>, 1>;

}  // namespace pyxo
