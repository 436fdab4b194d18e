#pragma once

#include "dosk/SmallVector.h"
#include "pyxo/interfaces/IteratorType.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

/// The values that a counter runs through.
struct Range {
  OpFoldResult offset;
  OpFoldResult size;
  OpFoldResult stride;
};

/// What does the work of one piece, and the part of each result that it gives.
struct TilingResult {
  dosk::SmallVector<Operation *, 4> tiledOps;
  dosk::SmallVector<Value> tiledValues;
};

}  // namespace pyxo
