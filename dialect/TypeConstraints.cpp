/*
 * Accepts an operation only if the type of its first result carries the trait, and reports an
 * error otherwise.
 */
#include "ops/TypeConstraints.h"

#include "dialect/TestTraits.h"

using namespace pyxo;

namespace test {

dosk::LogicalResult ResultTypeWithTraitOp::verify() {
  if ((*this)->getResult(0).getType().hasTrait<TypeTrait::TestTypeTrait>())
    return dosk::success();
  return emitError("result type should have trait 'TestTypeTrait'");
}

}  // namespace test
