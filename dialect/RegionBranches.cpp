#include "ops/ControlFlow.h"

// What regions take and give where the definitions of their operations don't say it.

using namespace pyxo;

namespace test {

MutableOperandRange LoopBlockTerminatorOp::getMutableSuccessorOperands(RegionSuccessor successor) {
  return MutableOperandRange(*this, successor.isParent() ? 1 : 0, 1);
}

dosk::ArrayRef<BlockArgument> TestLoopTypesCompatOp::getRegionIterArgs() {
  return getBody().empty() ? dosk::ArrayRef<BlockArgument>() : getBody().getArguments();
}

std::optional<MutableOperandRange> TestLoopTypesCompatOp::getYieldedValuesMutable() {
  if (!getBody().empty() && !getBody().front().empty())
    if (auto yield = dyn_cast<TestTypesCompatYieldOp>(&getBody().front().back()))
      return yield.getArgsMutable();
  return std::nullopt;
}

/// Into either of the first two, from both into the last, and out of that.
void RegionIfOp::getSuccessorRegions(RegionBranchPoint point,
                                     dosk::SmallVectorImpl<RegionSuccessor> &successors) {
  if (point.isParent()) {
    successors.push_back(&getThenRegion());
    successors.push_back(&getElseRegion());
  } else if (point.getRegion() != &getJoinRegion()) {
    successors.push_back(&getJoinRegion());
  } else {
    successors.push_back(RegionSuccessor::parent());
  }
}

}  // namespace test
