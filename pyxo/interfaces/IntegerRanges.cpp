#include "pyxo/interfaces/IntegerRanges.h"

#include "pyxo/interfaces/InferIntRangeInterface.h"

namespace pyxo::intrange::detail {

// Each form of range inference ends in the other: a class has its own version of one of them.

void defaultInferResultRanges(Operation *self, dosk::ArrayRef<ConstantIntRanges> operands,
                              SetIntRangeFn setRange) {
  dosk::SmallVector<IntegerValueRange, 2> known(operands.begin(), operands.end());
  InferIntRangeInterface(self).inferResultRangesFromOptional(
      known, [&](Value value, const IntegerValueRange &range) {
        if (!range.isUninitialized())
          setRange(value, range.getValue());
      });
}

void defaultInferResultRangesFromOptional(Operation *self, dosk::ArrayRef<IntegerValueRange> operands,
                                          SetIntLatticeFn setRange) {
  dosk::SmallVector<ConstantIntRanges, 2> known;
  for (const IntegerValueRange &operand : operands) {
    if (operand.isUninitialized())
      return;
    known.push_back(operand.getValue());
  }
  InferIntRangeInterface(self).inferResultRanges(
      known, [&](Value value, const ConstantIntRanges &range) { setRange(value, IntegerValueRange(range)); });
}

}  // namespace pyxo::intrange::detail
