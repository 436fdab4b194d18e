#pragma once

#include "dosk/SmallVector.h"
#include "pyxo/interfaces/IteratorType.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

/// The range of a loop counter.
struct Range {
  OpFoldResult offset;
  OpFoldResult size;
  OpFoldResult stride;
};

/// The operations that compute one tile, and the tile of each result.
struct TilingResult {
  dosk::SmallVector<Operation *, 4> tiledOps;
  dosk::SmallVector<Value> tiledValues;
};

}  // namespace pyxo
