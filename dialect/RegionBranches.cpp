#include "ops/TestOps.14.h"
#include "ops/TestOps.18.h"
#include "ops/TestOps.3.h"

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

}  // namespace test
