/*
 * Checks rules that tie an operation's attributes, operands, regions and result types together.
 * Each verifier returns at the first broken rule, so one run reports at most one error of its own,
 * and later checks may rely on earlier ones. The emitted error converts to a failed result.
 * `CompareOp` and `ReifyBoundOp` leave part of their work to static helpers, and `TestVerifiersOp`
 * calls the general verifier on other operations.
 */
#include "ops/Verifiers.h"
#include "dialect/IntegerWidth.h"
#include "dialect/TestTraits.h"
#include "dialect/TestTypeTrait.h"
#include "ops/AttributeConstraints.h"
#include "ops/Bounds.h"
#include "ops/ControlFlow.h"
#include "ops/TypeConstraints.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/Verifier.h"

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

dosk::LogicalResult TestCrashingReturnOp::verify() {
  return getValid() ? dosk::success() : emitOpError("requires 'valid' unit attribute");
}

dosk::LogicalResult TestWithBoundsOp::verify() {
  // A width of 0 stands for a type without one to compare, and such a type passes. A 32-bit `umin`
  // on an i64 result fails, with 32 and 64 in the message.
  unsigned width = getIntegerWidth((*this)->getResult(0).getType());
  unsigned boundWidth = getUmin().getBitWidth();
  if (width == 0 || boundWidth == width)
    return dosk::success();
  return emitOpError("bound attribute width (")
         << boundWidth << ") does not match result type width (" << width << ")";
}

// test.verifiers has others verified once more, and says when each of its verifiers is content.

dosk::LogicalResult TestVerifiersOp::verify() {
  if (!getRegion().hasOneBlock())
    return emitOpError("`hasOneBlock` trait hasn't been verified");
  // Null for a block argument, which has no operation to verify.
  Operation *definition = (*this)->getOperand(0).getDefiningOp();
  // The qualified name is needed: plain `verify` would find this member function. If the operand
  // comes from another test.verifiers, that one's remarks appear before this one's.
  if (definition && failed(pyxo::verify(definition)))
    return emitOpError("operand hasn't been verified");
  pyxo::emitRemark(getLoc(), "success run of verifier").report();
  return dosk::success();
}

// Walks the operations directly in the block; the general verifier descends into their own
// regions. The remark appears only after all of them have passed.
dosk::LogicalResult TestVerifiersOp::verifyRegions() {
  if (!getRegion().hasOneBlock())
    return emitOpError("`hasOneBlock` trait hasn't been verified");
  for (Block &block : getRegion())
    for (Operation &nested : block)
      if (failed(pyxo::verify(&nested)))
        return emitOpError("nested op hasn't been verified");
  pyxo::emitRemark(getLoc(), "success run of region verifier").report();
  return dosk::success();
}

/// How many numbers one side of a comparison takes: as many as its map, or a single one.
static unsigned countInputs(const std::optional<AffineMap> &map) { return map ? map->getNumInputs() : 1; }

dosk::LogicalResult CompareOp::verify() {
  // Excluding maps here means that a composed comparison always expects 1 + 1 = 2 operands below.
  if (getCompose() && (getLhsMap() || getRhsMap()))
    return emitOpError("'compose' not supported when 'lhs_map' or 'rhs_map' is present");
  // A left map with two inputs and no right map gives 2 + 1 = 3 operands.
  unsigned expected = countInputs(getLhsMap()) + countInputs(getRhsMap());
  if (getVarOperands().size() != expected)
    return emitOpError("expected ") << expected << " operands, but got " << getVarOperands().size();
  return dosk::success();
}

/// A dimension is asked for exactly where the operand has some.
static dosk::LogicalResult verifyBoundedValue(ReifyBoundOp op) {
  Type type = op.getValue().getType();
  // Shaped types are settled here, so the checks below see only scalars and other types.
  if (isa<ShapedType>(type))
    return op.getDim() ? dosk::success()
                       : op.emitOpError("expected 'dim' attribute for shaped type variable");
  if (!type.isInteger() && !type.isIndex())
    return op.emitOpError("expected index-typed/integer-typed variable or shape type variable");
  // An index passes without the attribute; an i32 needs it.
  if (type.isInteger() && !op.getAllowIntegerType())
    return op.emitOpError("integer variable requires 'allow_integer_type'");
  return op.getDim() ? op.emitOpError("unexpected 'dim' attribute for index/integer variable")
                     : dosk::success();
}

dosk::LogicalResult ReifyBoundOp::verify() {
  if (getType() != "EQ" && getType() != "LB" && getType() != "UB")
    return emitOpError("invalid bound type '") << getType() << "', expected 'EQ', 'LB', or 'UB'";
  // The helper has already reported the error, so only the failure is passed on.
  if (failed(verifyBoundedValue(*this)))
    return dosk::failure();
  if (getConstant() && getScalable())
    return emitOpError("'scalable' and 'constant' are mutually exlusive");
  // Comparing the two booleans covers both directions: a scalable bound without a minimum fails,
  // and so does a minimum without a scalable bound. The maximum follows the same rule.
  if (getScalable() != getVscaleMin().has_value())
    return emitOpError("expected 'vscale_min' if and only if 'scalable'");
  if (getScalable() != getVscaleMax().has_value())
    return emitOpError("expected 'vscale_max' if and only if 'scalable'");
  return dosk::success();
}

}  // namespace test
