/*
 * Works out result types before the operation exists, from operand types or from properties. Two
 * operations share `inferCommonType` and differ only in whether their operands come directly or
 * through an adaptor; the third computes an integer width. Each function puts its answer in
 * `types`, or fails with a message that is emitted only if a location was given.
 */
#include "ops/TestOps.16.h"
#include "ops/TestOps.7.h"
#include "pyxo/ir/Diagnostics.h"

// What types results have, as operations work it out from their operands.

using namespace pyxo;

namespace test {

/// The type that both have, or an error.
static dosk::LogicalResult inferCommonType(std::optional<Location> location, Type first, Type second,
                                           dosk::SmallVectorImpl<Type> &types) {
  // Types are compared for identity, with no conversion: i32 and i64 are a mismatch, as are
  // tensor<4xf32> and tensor<?xf32>.
  if (first != second)
    return emitOptionalError(location, "operand type mismatch ", first, " vs ", second);
  // Replaces whatever the list held, so exactly one result type remains.
  types.assign({first});
  return dosk::success();
}

dosk::LogicalResult OpWithInferTypeInterfaceOp::inferReturnTypes(PYXOContext *,
                                                                 std::optional<Location> location,
                                                                 ValueRange operands, DictionaryAttr,
                                                                 PropertyRef, RegionRange,
                                                                 dosk::SmallVectorImpl<Type> &types) {
  // Must come before the accesses to operands 0 and 1, which would otherwise be out of range.
  if (operands.size() < 2)
    return emitOptionalError(location, "expected 2 operands, but got ", operands.size());
  return inferCommonType(location, operands[0].getType(), operands[1].getType(), types);
}

dosk::LogicalResult OpWithInferTypeAdaptorInterfaceOp::inferReturnTypes(PYXOContext *,
                                                                        std::optional<Location> location,
                                                                        Adaptor adaptor,
                                                                        dosk::SmallVectorImpl<Type> &types) {
  // The adaptor gives the operands by position, as the other variant receives them.
  ValueRange operands = adaptor.getOperands();
  if (operands.size() < 2)
    return emitOptionalError(location, "expected 2 operands, but got ", operands.size());
  return inferCommonType(location, operands[0].getType(), operands[1].getType(), types);
}

/// An integer as wide as both numbers together, in 32 bits.
dosk::LogicalResult TestOpWithPropertiesAndInferredType::inferReturnTypes(
    PYXOContext *context, std::optional<Location> location, ValueRange, DictionaryAttr,
    PropertyRef properties, RegionRange, dosk::SmallVectorImpl<Type> &types) {
  const auto *values = properties.as<Properties>();
  // Inference can run before the operation is verified, so even a required property may still be
  // missing.
  if (!values || !values->lhs)
    return emitOptionalError(location, "expected 'lhs' to infer the result type from");
  // With lhs = 10 and rhs = 12 the width is 22 and the result i22. `getLimitedValue` caps an lhs
  // too large for 64 bits at the largest 64-bit number instead of asserting.
  uint64_t width = values->lhs.getValue().getLimitedValue() + static_cast<uint64_t>(values->rhs);
  types.push_back(IntegerType::get(context, static_cast<uint32_t>(width)));
  return dosk::success();
}

}  // namespace test
