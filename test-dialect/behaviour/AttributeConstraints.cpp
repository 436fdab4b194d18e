/*
 * Accepts an operation only if its attribute's class has TestAttrTrait, and otherwise reports an
 * error on the operation.
 */
#include "test-dialect/ops/AttributeConstraints.h"

#include "test-dialect/behaviour/TestTraits.h"

using namespace pyxo;

namespace test {

dosk::LogicalResult AttrWithTraitOp::verify() {
  if (getAttr().hasTrait<AttributeTrait::TestAttrTrait>())
    return dosk::success();
  return emitError("'attr' attribute should have trait 'TestAttrTrait'");
}

}  // namespace test
