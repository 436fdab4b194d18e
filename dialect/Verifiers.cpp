#include "dialect/TestTraits.h"
#include "dialect/TestTypeTrait.h"
#include "ops/TestOps.0.h"
#include "ops/TestOps.10.h"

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

}  // namespace test
