#include "test-dialect/ops/Verifiers.h"

#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/Verifier.h"

// `verify` checks the operation that defines the operand, `verifyRegions` the operations in the region. Each
// emits a remark on success.

using namespace pyxo;

namespace test {

dosk::LogicalResult TestVerifiersOp::verify() {
  if (!getRegion().hasOneBlock())
    return emitOpError("`hasOneBlock` trait hasn't been verified");
  Operation *definition = (*this)->getOperand(0).getDefiningOp();
  if (definition && failed(pyxo::verify(definition)))
    return emitOpError("operand hasn't been verified");
  pyxo::emitRemark(getLoc(), "success run of verifier");
  return dosk::success();
}

dosk::LogicalResult TestVerifiersOp::verifyRegions() {
  if (!getRegion().hasOneBlock())
    return emitOpError("`hasOneBlock` trait hasn't been verified");
  for (Block &block : getRegion())
    for (Operation &nested : block)
      if (failed(pyxo::verify(&nested)))
        return emitOpError("nested op hasn't been verified");
  pyxo::emitRemark(getLoc(), "success run of region verifier");
  return dosk::success();
}

}  // namespace test
