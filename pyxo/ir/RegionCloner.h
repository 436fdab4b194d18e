#pragma once

#include <vector>

#include "pyxo/ir/IRMapping.h"
#include "pyxo/ir/Operation.h"

namespace pyxo::detail {

/// Copies operations and blocks. Operations may use values that are defined further on, of which the mapping
/// may know an earlier copy, so operands stay empty until the end, when all are connected at once. The uses
/// of the original's own values never change, so that several threads can copy one program.
class RegionCloner {
public:
  explicit RegionCloner(IRMapping &mapping) : mapping(mapping) {}

  Operation *cloneWithoutRegions(const Operation &op);
  Operation *clone(const Operation &op);
  void cloneBlocks(Region &source, Region &destination, Block *before);
  void connect();

private:
  dosk::SmallVector<Block *, 4> cloneEmptyBlocks(Region &source);

  IRMapping &mapping;
  /// With the values that the original has there.
  std::vector<std::pair<OpOperand *, Value>> operands;
};

}  // namespace pyxo::detail
