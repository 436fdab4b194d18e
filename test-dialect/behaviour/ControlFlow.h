#pragma once

#include "pyxo/interfaces/ControlFlow.h"
#include "pyxo/ir/Operation.h"

// How control moves between operations and the one region of each.

namespace test {

/// Into the region, and back.
inline pyxo::RegionSuccessor passThrough(pyxo::Operation *op, pyxo::RegionBranchPoint point) {
  return point.isParent() ? pyxo::RegionSuccessor(&op->getRegion(0)) : pyxo::RegionSuccessor::parent();
}
/// Into the region, and from there into it again or out.
inline void runAgainOrLeave(pyxo::Operation *op, pyxo::RegionBranchPoint point,
                            dosk::SmallVectorImpl<pyxo::RegionSuccessor> &successors) {
  successors.push_back(&op->getRegion(0));
  if (!point.isParent())
    successors.push_back(pyxo::RegionSuccessor::parent());
}

/// What takes the values that come along.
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
