/*
 * Infers integer ranges in one walk over the operations, keeping what is known so far in a map
 * from value to range. Each operation that implements InferIntRangeInterface gets the ranges of
 * its operands and reports new ones through a callback, which later operations then see. The two
 * default methods convert between known ranges and possibly unknown ones, so that an operation
 * needs to implement just one form.
 */
#include "pyxo/interfaces/IntegerRanges.h"

#include "dosk/Process.h"
#include "pyxo/interfaces/InferIntRangeInterface.h"
#include "pyxo/ir/Matchers.h"

namespace pyxo::intrange::detail {

// A class implements one of the two methods of InferIntRangeInterface. The default implementation of each
// method calls the other one: `defaultInferResultRanges` calls `inferResultRanges`.

/// The operation for which `defaultInferResultRanges` is running.
static thread_local Operation *current = nullptr;

void defaultInferResultRangesFromOptional(Operation *self, dosk::ArrayRef<ConstantIntRanges> operands,
                                          SetIntRangeFn setRange) {
  // Reached a second time for the same operation, so neither method is overridden. Without this
  // check, the two defaults would call each other until the stack overflows.
  if (current == self)
    dosk::report_fatal_error("operation '" + self->getName().getStringRef().str() +
                             "' implements no method of InferIntRangeInterface");
  dosk::SmallVector<IntegerValueRange, 2> known(operands.begin(), operands.end());
  InferIntRangeInterface(self).inferResultRangesFromOptional(
      known, [&](Value value, const IntegerValueRange &range) {
        if (!range.isUninitialized())
          setRange(value, range.getValue());
      });
}

void defaultInferResultRanges(Operation *self, dosk::ArrayRef<IntegerValueRange> operands,
                              SetIntLatticeFn setRange) {
  dosk::SmallVector<ConstantIntRanges, 2> known;
  for (const IntegerValueRange &operand : operands) {
    // The other method can't express an unknown operand, so a single one ends the inference, and
    // `setRange` is never called.
    if (operand.isUninitialized())
      return;
    known.push_back(operand.getValue());
  }
  // Saves the outer operation, because inference for one operation may start inference for
  // another.
  Operation *outer = std::exchange(current, self);
  InferIntRangeInterface(self).inferResultRanges(
      known, [&](Value value, const ConstantIntRanges &range) { setRange(value, IntegerValueRange(range)); });
  current = outer;
}

}  // namespace pyxo::intrange::detail

namespace pyxo {

std::unordered_map<Value, ConstantIntRanges> inferIntegerRanges(Operation *root) {
  std::unordered_map<Value, ConstantIntRanges> ranges;
  auto lookUp = [&](Value value) -> IntegerValueRange {
    if (auto known = ranges.find(value); known != ranges.end())
      return known->second;
    IntegerAttr constant;
    // The element type is compared so that a constant vector with one repeated number also counts.
    if (!matchPattern(value, m_Constant(&constant)) || constant.getType() != getElementTypeOrSelf(value))
      return {};
    const dosk::APInt number = constant.getValue();
    // All four bounds share the same bits: an 8-bit 255 gives 255 for both unsigned bounds and -1
    // for both signed ones.
    return ranges.emplace(value, ConstantIntRanges(number, number, number, number)).first->second;
  };
  // Pre-order visits an operation before its nested ones, so ranges reported for block arguments
  // are known when the body is reached.
  root->walk<WalkOrder::PreOrder>([&](Operation *op) {
    for (OpResult result : op->getResults())
      lookUp(result);
    auto inference = dyn_cast<InferIntRangeInterface>(op);
    if (!inference)
      return;
    dosk::SmallVector<IntegerValueRange, 2> operands;
    for (Value operand : op->getOperands())
      operands.push_back(lookUp(operand));
    inference.inferResultRangesFromOptional(operands, [&](Value value, const IntegerValueRange &range) {
      // `emplace` keeps an existing entry, so the old range must be erased first. An unknown range
      // thus also removes what was recorded before.
      ranges.erase(value);
      if (!range.isUninitialized())
        ranges.emplace(value, range.getValue());
    });
  });
  return ranges;
}

}  // namespace pyxo
