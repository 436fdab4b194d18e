#pragma once

#include <vector>

#include "pyxo/ir/IRMapping.h"
#include "pyxo/ir/Operation.h"

namespace pyxo::detail {

/// Copies operations and blocks. Operations may use values that are defined further on, so operands whose
/// value has no copy yet are remembered and connected at the end, once for the whole copy.
class RegionCloner {
public:
  explicit RegionCloner(IRMapping &mapping) : mapping(mapping) {}

  Operation *cloneWithoutRegions(const Operation &op);
  Operation *clone(const Operation &op);
  void cloneBlocks(Region &source, Region &destination, Block *before);
  void connect();

private:
  IRMapping &mapping;
  std::vector<OpOperand *> unresolved;
};

}  // namespace pyxo::detail
