#include "ops/TestOps.0.h"
#include "pyxo/interfaces/ControlFlow.h"

// How control moves between an operation and its regions.

using namespace pyxo;

namespace test {

/// Into the region, and back.
static RegionSuccessor passThrough(Operation *op, RegionBranchPoint point) {
  return point.isParent() ? RegionSuccessor(&op->getRegion(0)) : RegionSuccessor::parent();
}

void AnyCondOp::getSuccessorRegions(RegionBranchPoint point,
                                    dosk::SmallVectorImpl<RegionSuccessor> &successors) {
  successors.push_back(passThrough(*this, point));
}

ValueRange AnyCondOp::getSuccessorInputs(RegionSuccessor successor) {
  return successor.isParent() ? ValueRange(getResults()) : ValueRange();
}

void AnyCondOp::getRegionInvocationBounds(dosk::ArrayRef<Attribute>,
                                          dosk::SmallVectorImpl<InvocationBounds> &bounds) {
  bounds.push_back({1, 1});
}

}  // namespace test
