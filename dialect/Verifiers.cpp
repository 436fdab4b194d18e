#include "dialect/IntegerWidth.h"
#include "dialect/TestTraits.h"
#include "dialect/TestTypeTrait.h"
#include "ops/TestOps.0.h"
#include "ops/TestOps.1.h"
#include "ops/TestOps.10.h"
#include "ops/TestOps.12.h"
#include "ops/TestOps.18.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/Verifier.h"

// What operations check beyond their definitions.

using namespace pyxo;

namespace test {

dosk::LogicalResult AttrWithTraitOp::verify() {
  if (getAttr().hasTrait<AttributeTrait::TestAttrTrait>())
    return dosk::success();
  return emitError("'attr' attribute should have trait 'TestAttrTrait'");
}

dosk::LogicalResult ResultTypeWithTraitOp::verify() {
  if ((*this)->getResult(0).getType().hasTrait<TypeTrait::TestTypeTrait>())
    return dosk::success();
  return emitError("result type should have trait 'TestTypeTrait'");
}

dosk::LogicalResult TestCrashingReturnOp::verify() {
  return getValid() ? dosk::success() : emitOpError("requires 'valid' unit attribute");
}

dosk::LogicalResult TestWithBoundsOp::verify() {
  unsigned width = getIntegerWidth((*this)->getResult(0).getType());
  unsigned boundWidth = getUmin().getBitWidth();
  if (width == 0 || boundWidth == width)
    return dosk::success();
  return emitOpError("bound attribute width (")
         << boundWidth << ") does not match result type width (" << width << ")";
}

// test.verifiers has others verified once more, and says when each of its verifiers is content.

dosk::LogicalResult TestVerifiersOp::verify() {
  if (!getRegion().hasOneBlock())
    return emitOpError("`hasOneBlock` trait hasn't been verified");
  Operation *definition = (*this)->getOperand(0).getDefiningOp();
  if (definition && failed(pyxo::verify(definition)))
    return emitOpError("operand hasn't been verified");
  pyxo::emitRemark(getLoc(), "success run of verifier").report();
  return dosk::success();
}

dosk::LogicalResult TestVerifiersOp::verifyRegions() {
  if (!getRegion().hasOneBlock())
    return emitOpError("`hasOneBlock` trait hasn't been verified");
  for (Block &block : getRegion())
    for (Operation &nested : block)
      if (failed(pyxo::verify(&nested)))
        return emitOpError("nested op hasn't been verified");
  pyxo::emitRemark(getLoc(), "success run of region verifier").report();
  return dosk::success();
}

/// How many numbers one side of a comparison takes: as many as its map, or a single one.
static unsigned countInputs(const std::optional<AffineMap> &map) { return map ? map->getNumInputs() : 1; }

dosk::LogicalResult CompareOp::verify() {
  if (getCompose() && (getLhsMap() || getRhsMap()))
    return emitOpError("'compose' not supported when 'lhs_map' or 'rhs_map' is present");
  unsigned expected = countInputs(getLhsMap()) + countInputs(getRhsMap());
  if (getVarOperands().size() != expected)
    return emitOpError("expected ") << expected << " operands, but got " << getVarOperands().size();
  return dosk::success();
}

}  // namespace test
