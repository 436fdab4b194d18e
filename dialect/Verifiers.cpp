#include "dialect/TestTraits.h"
#include "ops/TestOps.0.h"

// What operations check beyond their definitions.

using namespace pyxo;

namespace test {

dosk::LogicalResult AttrWithTraitOp::verify() {
  if (getAttr().hasTrait<AttributeTrait::TestAttrTrait>())
    return dosk::success();
  return emitError("'attr' attribute should have trait 'TestAttrTrait'");
}

}  // namespace test
