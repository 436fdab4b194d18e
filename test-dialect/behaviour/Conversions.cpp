#include "test-dialect/ops/Conversions.h"

#include "pyxo/ir/Builders.h"

// Hand-written `build` functions of operations that test dialect conversion.

using namespace pyxo;

namespace test {

void IllegalOpWithRegion::build(OpBuilder &builder, OperationState &state) {
  Region *region = state.addRegion();
  OpBuilder::InsertionGuard guard(builder);
  Block *block = builder.createBlock(region);
  builder.setInsertionPointToEnd(block);
  IllegalOpTerminator::create(builder, state.location);
}

}  // namespace test
