#include "ops/TestOps.7.h"
#include "pyxo/ir/Diagnostics.h"

// What types results have, as operations work it out from their operands.

using namespace pyxo;

namespace test {

/// The type that both have, or an error.
static dosk::LogicalResult inferCommonType(std::optional<Location> location, Type first, Type second,
                                           dosk::SmallVectorImpl<Type> &types) {
  if (first != second)
    return emitOptionalError(location, "operand type mismatch ", first, " vs ", second);
  types.assign({first});
  return dosk::success();
}

dosk::LogicalResult OpWithInferTypeInterfaceOp::inferReturnTypes(PYXOContext *,
                                                                 std::optional<Location> location,
                                                                 ValueRange operands, DictionaryAttr,
                                                                 PropertyRef, RegionRange,
                                                                 dosk::SmallVectorImpl<Type> &types) {
  if (operands.size() < 2)
    return emitOptionalError(location, "expected 2 operands, but got ", operands.size());
  return inferCommonType(location, operands[0].getType(), operands[1].getType(), types);
}

}  // namespace test
