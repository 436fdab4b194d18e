#include "ops/ControlFlow.h"

// What branches and the terminators of regions hand on.

using namespace pyxo;

namespace test {

SuccessorOperands TestBranchOp::getSuccessorOperands(unsigned) {
  return SuccessorOperands(getTargetOperandsMutable());
}

/// The first argument of the error target is made while the operation runs.
SuccessorOperands TestInternalBranchOp::getSuccessorOperands(unsigned index) {
  return index == 0 ? SuccessorOperands(getSuccessOperandsMutable())
                    : SuccessorOperands(1, getErrorOperandsMutable());
}

/// Crosswise: the first successor takes the second group.
SuccessorOperands TestProducingBranchOp::getSuccessorOperands(unsigned index) {
  return SuccessorOperands(index == 1 ? getFirstOperandsMutable() : getSecondOperandsMutable());
}

/// Only a verified one has an answer.
MutableOperandRange TestCrashingReturnOp::getMutableSuccessorOperands(RegionSuccessor) {
  return getValid() ? getArgsMutable() : MutableOperandRange(*this, 0, 0);
}

}  // namespace test
