/*
 * Fills in operation states by hand and infers a result type. The region overloads first move
 * their regions into the state and then pass the number of regions to another build overload.
 */
#include "test-dialect/ops/Builders.h"

#include "test-dialect/behaviour/TypeInference.h"

// Hand-written `build` functions.

using namespace pyxo;

namespace test {

void ManyRegionsOp::build(OpBuilder &builder, OperationState &state, std::unique_ptr<Region> region) {
  state.addRegion(std::move(region));
  build(builder, state, 1u);
}

void ManyRegionsOp::build(OpBuilder &builder, OperationState &state,
                          dosk::SmallVectorImpl<std::unique_ptr<Region>> &&regions) {
  for (std::unique_ptr<Region> &region : regions)
    state.addRegion(std::move(region));
  // Moving the pointers out leaves null elements but doesn't shorten the vector, so its size is
  // still the number of regions added.
  build(builder, state, static_cast<unsigned>(regions.size()));
}

dosk::LogicalResult MorvexBuildOp5::inferReturnTypes(PYXOContext *, std::optional<Location>,
                                                     ValueRange operands, DictionaryAttr, PropertyRef,
                                                     RegionRange, dosk::SmallVectorImpl<Type> &types) {
  // The result type follows operand 0, so inference fails without operands.
  return operands.empty() ? dosk::failure() : inferAs(operands[0].getType(), types);
}

}  // namespace test
