#pragma once

#include "pyxo/interfaces/ControlFlow.h"
#include "pyxo/ir/Operation.h"

// Control flow of operations with one region.

namespace test {

/// Control enters the region once, then returns to the operation.
inline pyxo::RegionSuccessor passThrough(pyxo::Operation *op, pyxo::RegionBranchPoint point) {
  return point.isParent() ? pyxo::RegionSuccessor(&op->getRegion(0)) : pyxo::RegionSuccessor::parent();
}
/// Control enters the region. At the end of the region, control enters it again or returns to the operation.
inline void runAgainOrLeave(pyxo::Operation *op, pyxo::RegionBranchPoint point,
                            dosk::SmallVectorImpl<pyxo::RegionSuccessor> &successors) {
  successors.push_back(&op->getRegion(0));
  if (!point.isParent())
    successors.push_back(pyxo::RegionSuccessor::parent());
}

/// The values that receive the operands passed to `successor`: the results of the operation, or the arguments
/// of its region.
inline pyxo::ValueRange resultsOrArguments(pyxo::Operation *op, pyxo::RegionSuccessor successor) {
  if (successor.isParent())
    return op->getResults();
  pyxo::Region *region = successor.getRegion();
  return region->empty() ? pyxo::ValueRange() : pyxo::ValueRange(region->getArguments());
}

inline bool areIntegersOrEqual(pyxo::Type first, pyxo::Type second) {
  return first == second || (isa<pyxo::IntegerType>(first) && isa<pyxo::IntegerType>(second));
}

}  // namespace test
