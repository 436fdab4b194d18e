#include "test-dialect/ops/TypeConstraints.h"

#include "test-dialect/behaviour/TestTraits.h"

using namespace pyxo;

namespace test {

dosk::LogicalResult ResultTypeWithTraitOp::verify() {
  if ((*this)->getResult(0).getType().hasTrait<TypeTrait::TestTypeTrait>())
    return dosk::success();
  return emitError("result type should have trait 'TestTypeTrait'");
}

}  // namespace test
