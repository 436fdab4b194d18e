#pragma once

#include <vector>

#include "pyxo/ir/IRMapping.h"
#include "pyxo/ir/Operation.h"

namespace pyxo::detail {

/// Copies operations and blocks. An operation may use a value that is defined later, so all operands of the
/// copies stay empty until `connect` sets them. The uses of the original's values never change, so several
/// threads can copy the same program.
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
  /// The operands of the copies, each with the value that the original uses.
  std::vector<std::pair<OpOperand *, Value>> operands;
};

}  // namespace pyxo::detail
