/*
 * Tells an analysis of value bounds what a comparison compares, and how adding one changes a range
 * of integers. The two sides of a comparison share one list of operands: the left takes its part
 * from the front, and the right starts where that part ends.
 */
#include "ops/TestOps.1.h"
#include "ops/TestOps.13.h"
#include "pyxo/interfaces/ValueBounds.h"

// What operations know and ask about the numbers that values can be.

using namespace pyxo;

namespace test {

using Variable = ValueBoundsConstraintSet::Variable;

// A comparison of what two maps make of the operands, or of two operands.

ValueBoundsConstraintSet::ComparisonOperator CompareOp::getComparisonOperator() {
  constexpr std::pair<dosk::StringRef, ValueBoundsConstraintSet::ComparisonOperator> operators[] = {
      {"EQ", ValueBoundsConstraintSet::EQ},
      {"LT", ValueBoundsConstraintSet::LT},
      {"LE", ValueBoundsConstraintSet::LE},
      {"GT", ValueBoundsConstraintSet::GT}};
  for (auto [text, comparison] : operators)
    if (getCmp() == text)
      return comparison;
  return ValueBoundsConstraintSet::GE;
}

Variable CompareOp::getLhs() {
  if (std::optional<AffineMap> map = getLhsMap())
    return Variable(*map, getVarOperands().take_front(map->getNumInputs()));
  return Variable(getVarOperands().front());
}

Variable CompareOp::getRhs() {
  // A left side without a map uses one operand; with a map of two inputs, the right side starts at
  // the third.
  OperandRange operands = getVarOperands().drop_front(getLhsMap() ? getLhsMap()->getNumInputs() : 1);
  if (std::optional<AffineMap> map = getRhsMap())
    return Variable(*map, operands.take_front(map->getNumInputs()));
  return Variable(operands.front());
}

// Ranges of integers.

void TestIncrementOp::inferResultRanges(dosk::ArrayRef<ConstantIntRanges> operands, SetIntRangeFn setRange) {
  if (operands.empty())
    return;
  const ConstantIntRanges &range = operands.front();
  dosk::APInt one(range.umin().getBitWidth(), 1);
  // Saturates instead of wrapping: in 8 bits, unsigned 254 to 255 becomes 255 to 255, not 255 to
  // 0.
  setRange(getResult(), {range.umin().uadd_sat(one), range.umax().uadd_sat(one), range.smin().sadd_sat(one),
                         range.smax().sadd_sat(one)});
}

}  // namespace test
