#include "dialect/TestTraits.h"
#include "dialect/TestTypeTrait.h"
#include "ops/TestOps.0.h"
#include "ops/TestOps.1.h"
#include "ops/TestOps.10.h"
#include "ops/TestOps.12.h"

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
