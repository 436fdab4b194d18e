#include "test-dialect/ops/ValueGroups.h"

#include "pyxo/ir/Builders.h"

using namespace pyxo;

namespace test {

/// `count` is the number of results in each of the two groups.
void MixedVResultOp3::build(OpBuilder &builder, OperationState &state, IntegerAttr count) {
  Type type = builder.getI32Type();
  state.addTypes(type);
  dosk::SmallVector<Type> group(static_cast<size_t>(std::max<int64_t>(count.getInt(), 0)), type);
  state.addTypes(group);
  state.addTypes(group);
  state.addAttribute("count", count);
}

}  // namespace test
