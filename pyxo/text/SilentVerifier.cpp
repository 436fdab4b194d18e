#include "pyxo/text/SilentVerifier.h"

#include <algorithm>

#include "pyxo/ir/Nesting.h"

namespace pyxo::detail {

namespace {

/// Whether `holdsInvariants` runs on this thread. A verifier may print the operation that it checks, and
/// printing would call `holdsInvariants` again.
thread_local bool isJudging = false;

/// Whether all operands, types and successors exist. Operations that are being built or erased may lack some,
/// and verifiers would crash on them.
bool hasEverything(Operation *op) {
  TypeRange resultTypes = op->getResultTypes();
  return std::all_of(resultTypes.begin(), resultTypes.end(),
                     [](Type type) { return static_cast<bool>(type); }) &&
         std::all_of(op->getOpOperands().begin(), op->getOpOperands().end(),
                     [](OpOperand &operand) { return operand.get() && operand.get().getType(); }) &&
         std::all_of(op->getBlockOperands().begin(), op->getBlockOperands().end(),
                     [](BlockOperand &successor) { return successor.get() != nullptr; });
}

bool holdsNested(Operation *op, unsigned regionsAround = 0) {
  OperationName::Impl *model = op->getName().getImpl();
  if (!hasEverything(op) || regionsAround > mostLevels || failed(model->verifyInvariants(op)))
    return false;
  for (Region &region : op->getRegions())
    for (Block &block : region)
      for (Operation &inner : block)
        if (!holdsNested(&inner, regionsAround + 1))
          return false;
  return succeeded(model->verifyRegionInvariants(op));
}

}  // namespace

bool holdsInvariants(Operation *op) {
  if (isJudging)
    return false;
  isJudging = true;
  DiagnosticSilence silence;
  bool holds = holdsNested(op);
  isJudging = false;
  return holds;
}

}  // namespace pyxo::detail
