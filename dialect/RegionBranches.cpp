#include "ops/TestOps.0.h"
#include "ops/TestOps.3.h"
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

/// The arguments with which the first region begins.
static ValueRange entryArguments(Operation *op) {
  Region &region = op->getRegion(0);
  return region.empty() ? ValueRange() : ValueRange(region.getArguments());
}

// Into the region again and again; only from there one gets out.

void LoopBlockOp::getSuccessorRegions(RegionBranchPoint point,
                                      dosk::SmallVectorImpl<RegionSuccessor> &successors) {
  successors.push_back(&getBody());
  if (!point.isParent())
    successors.push_back(RegionSuccessor::parent());
}

ValueRange LoopBlockOp::getSuccessorInputs(RegionSuccessor successor) {
  return successor.isParent() ? ValueRange((*this)->getResults()) : entryArguments(*this);
}

OperandRange LoopBlockOp::getEntrySuccessorOperands(RegionSuccessor) { return (*this)->getOperands(); }

MutableOperandRange LoopBlockTerminatorOp::getMutableSuccessorOperands(RegionSuccessor successor) {
  return MutableOperandRange(*this, successor.isParent() ? 1 : 0, 1);
}

}  // namespace test
