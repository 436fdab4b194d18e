#include "pyxo/ir/Folding.h"

#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Matchers.h"

namespace pyxo {

using dosk::SmallVector;
using dosk::SmallVectorImpl;

/// A result can only be replaced by a value of the same type, and not by a result of the same operation.
static bool canReplaceResults(Operation *op, const SmallVectorImpl<OpFoldResult> &answers) {
  if (answers.size() != op->getNumResults())
    return false;
  for (unsigned i = 0; i < answers.size(); ++i) {
    if (!answers[i])
      return false;
    Value value = answers[i].getValue();
    if (value && (value.getType() != op->getResult(i).getType() || value.getDefiningOp() == op))
      return false;
  }
  return true;
}

dosk::LogicalResult foldWithConstants(Operation *op, SmallVectorImpl<OpFoldResult> &answers) {
  if (!op->isRegistered() || op->getName().getFacts().isConstantLike)
    return dosk::failure();
  SmallVector<Attribute, 4> constants;
  for (Value operand : op->getOperands())
    constants.push_back(operand ? getConstantValue(operand) : Attribute());
  if (failed(op->fold(constants, answers)))
    return dosk::failure();
  return dosk::success(answers.empty() || canReplaceResults(op, answers));
}

Operation *makeFoldedConstant(Operation *op, Attribute value, Type type) {
  Dialect *dialect = op->getDialect();
  OpBuilder detached(op->getContext());
  Operation *constant = dialect ? dialect->materializeConstant(detached, value, type, op->getLoc()) : nullptr;
  if (!constant)
    return nullptr;
  // Accepts only constants: any other operation could fold again and again, without end.
  if (constant->getName().getFacts().isConstantLike && constant->getNumResults() == 1 &&
      constant->getResult(0).getType() == type)
    return constant;
  constant->destroy();
  return nullptr;
}

}  // namespace pyxo
