#include "test-dialect/ops/Bounds.h"

#include "pyxo/interfaces/ValueBounds.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"

// Operations that state or query integer ranges and value bounds.

using namespace pyxo;

namespace test {

using Variable = ValueBoundsConstraintSet::Variable;

// test.compare: each side is an operand, or the result of a map over operands.

ValueBoundsConstraintSet::ComparisonOperator CompareOp::getComparisonOperator() {
  constexpr std::pair<dosk::StringRef, ValueBoundsConstraintSet::ComparisonOperator> operators[] = {
      {"EQ", ValueBoundsConstraintSet::EQ},
      {"LT", ValueBoundsConstraintSet::LT},
      {"LE", ValueBoundsConstraintSet::LE},
      {"GT", ValueBoundsConstraintSet::GT}};
  for (auto [text, comparison] : operators)
    if (getCmp() == text)
      return comparison;
  return ValueBoundsConstraintSet::GE;
}

Variable CompareOp::getLhs() {
  if (std::optional<AffineMap> map = getLhsMap())
    return Variable(*map, getVarOperands().take_front(map->getNumInputs()));
  return Variable(getVarOperands().front());
}

Variable CompareOp::getRhs() {
  OperandRange operands = getVarOperands().drop_front(getLhsMap() ? getLhsMap()->getNumInputs() : 1);
  if (std::optional<AffineMap> map = getRhsMap())
    return Variable(*map, operands.take_front(map->getNumInputs()));
  return Variable(operands.front());
}

// test.reify_bound: asks for a bound of its operand, or of one dimension of its operand.

BoundType ReifyBoundOp::getBoundType() {
  if (getType() == "EQ")
    return BoundType::EQ;
  return getType() == "LB" ? BoundType::LB : BoundType::UB;
}

Variable ReifyBoundOp::getVariable() {
  if (std::optional<uint64_t> dimension = getDim())
    return Variable(getValue(), static_cast<int64_t>(*dimension));
  return Variable(getValue());
}

// Integer ranges.

/// The width of the type's integers, 64 for `index`; 0 for types without integers.
static unsigned getIntegerWidth(Type type) {
  Type element = getElementTypeOrSelf(type);
  return element.isIndex() ? 64 : element.isInteger() ? element.getIntOrFloatBitWidth() : 0;
}

void TestIncrementOp::inferResultRanges(dosk::ArrayRef<ConstantIntRanges> operands, SetIntRangeFn setRange) {
  if (operands.empty() || !getResult())
    return;
  const ConstantIntRanges &range = operands.front();
  dosk::APInt one(range.umin().getBitWidth(), 1);
  setRange(getResult(), {range.umin().uadd_sat(one), range.umax().uadd_sat(one), range.smin().sadd_sat(one),
                         range.smax().sadd_sat(one)});
}

/// The value, clamped to what fits into `width` bits.
static dosk::APInt fitUnsigned(const dosk::APInt &value, unsigned width) {
  return value.isIntN(width) ? value.zextOrTrunc(width) : ~dosk::APInt(width, 0);
}
static dosk::APInt fitSigned(IntegerAttr bound, unsigned width) {
  dosk::APInt value = bound.getValue();
  if (value.getBitWidth() == width)
    return value;
  // Adds a zero bit, so that a large unsigned number isn't read as negative.
  if (bound.getType().isUnsignedInteger())
    value = value.zextOrTrunc(value.getBitWidth() + 1);
  if (value.isSignedIntN(width))
    return value.sextOrTrunc(width);
  dosk::APInt maximum = fitUnsigned(~dosk::APInt(width - 1, 0), width);
  return value.isNegative() ? ~maximum : maximum;
}

/// Sets the range given by the attributes. Clamps bounds that don't fit the type, since truncated bounds
/// could be wrong.
template <class ConcreteOp>
static void stateBounds(ConcreteOp op, Value value, SetIntRangeFn setRange) {
  unsigned width = getIntegerWidth(value.getType());
  if (width != 0 && op.getSminAttr() && op.getSmaxAttr())
    setRange(value, {fitUnsigned(op.getUmin(), width), fitUnsigned(op.getUmax(), width),
                     fitSigned(op.getSminAttr(), width), fitSigned(op.getSmaxAttr(), width)});
}

void TestWithBoundsOp::inferResultRanges(dosk::ArrayRef<ConstantIntRanges>, SetIntRangeFn setRange) {
  stateBounds(*this, (*this)->getResult(0), setRange);
}

void TestWithBoundsRegionOp::inferResultRanges(dosk::ArrayRef<ConstantIntRanges>, SetIntRangeFn setRange) {
  if (!getRegion().empty() && getRegion().getNumArguments() != 0)
    stateBounds(*this, getRegion().getArgument(0), setRange);
}

void TestWithoutBoundsOp::inferResultRangesFromOptional(dosk::ArrayRef<IntegerValueRange>,
                                                        SetIntLatticeFn setRange) {
  for (Value result : (*this)->getResults())
    setRange(result, IntegerValueRange());
}

/// Stores the inferred range in attributes, so that the printed operation shows it.
void TestReflectBoundsOp::inferResultRanges(dosk::ArrayRef<ConstantIntRanges> operands,
                                            SetIntRangeFn setRange) {
  if (operands.empty() || (*this)->getNumResults() == 0)
    return;
  const ConstantIntRanges &range = operands.front();
  Builder builder(getContext());
  Type type = getElementTypeOrSelf((*this)->getResult(0).getType());
  Type withoutSign = type, withSign = type;
  if (type.isInteger()) {
    withoutSign = builder.getIntegerType(type.getIntOrFloatBitWidth(), false);
    withSign = builder.getIntegerType(type.getIntOrFloatBitWidth(), true);
  }
  setUminAttr(builder.getIntegerAttr(withoutSign, range.umin()));
  setUmaxAttr(builder.getIntegerAttr(withoutSign, range.umax()));
  setSminAttr(builder.getIntegerAttr(withSign, range.smin()));
  setSmaxAttr(builder.getIntegerAttr(withSign, range.smax()));
  setRange((*this)->getResult(0), range);
}

void TestValueWithBoundsOp::populateBoundsForIndexValue(Value value, ValueBoundsConstraintSet &constraints) {
  constraints.addBound(value, ValueBoundsConstraintSet::GE, getMin().getSExtValue());
  constraints.addBound(value, ValueBoundsConstraintSet::LE, getMax().getSExtValue());
}

// Hand-written checks, in addition to those that the definitions generate.

dosk::LogicalResult TestWithBoundsOp::verify() {
  unsigned width = getIntegerWidth((*this)->getResult(0).getType());
  unsigned boundWidth = getUmin().getBitWidth();
  if (width == 0 || boundWidth == width)
    return dosk::success();
  return emitOpError("bound attribute width (")
         << boundWidth << ") does not match result type width (" << width << ")";
}

/// The number of operands that one side of a comparison takes: its map's inputs, or one.
static unsigned countInputs(const std::optional<AffineMap> &map) { return map ? map->getNumInputs() : 1; }

dosk::LogicalResult CompareOp::verify() {
  if (getCompose() && (getLhsMap() || getRhsMap()))
    return emitOpError("'compose' not supported when 'lhs_map' or 'rhs_map' is present");
  unsigned expected = countInputs(getLhsMap()) + countInputs(getRhsMap());
  if (getVarOperands().size() != expected)
    return emitOpError("expected ") << expected << " operands, but got " << getVarOperands().size();
  return dosk::success();
}

/// Checks the type of the operand. Requires 'dim' if the operand is shaped, and forbids it otherwise.
static dosk::LogicalResult verifyBoundedValue(ReifyBoundOp op) {
  Type type = op.getValue().getType();
  if (isa<ShapedType>(type))
    return op.getDim() ? dosk::success()
                       : op.emitOpError("expected 'dim' attribute for shaped type variable");
  if (!type.isInteger() && !type.isIndex())
    return op.emitOpError("expected index-typed/integer-typed variable or shape type variable");
  if (type.isInteger() && !op.getAllowIntegerType())
    return op.emitOpError("integer variable requires 'allow_integer_type'");
  return op.getDim() ? op.emitOpError("unexpected 'dim' attribute for index/integer variable")
                     : dosk::success();
}

dosk::LogicalResult ReifyBoundOp::verify() {
  if (getType() != "EQ" && getType() != "LB" && getType() != "UB")
    return emitOpError("invalid bound type '") << getType() << "', expected 'EQ', 'LB', or 'UB'";
  if (failed(verifyBoundedValue(*this)))
    return dosk::failure();
  if (getConstant() && getScalable())
    return emitOpError("'scalable' and 'constant' are mutually exlusive");
  if (getScalable() != getVscaleMin().has_value())
    return emitOpError("expected 'vscale_min' if and only if 'scalable'");
  if (getScalable() != getVscaleMax().has_value())
    return emitOpError("expected 'vscale_max' if and only if 'scalable'");
  return dosk::success();
}

// test.with_bounds_region {umin = ...} %value: i32 { ... }

dosk::ParseResult TestWithBoundsRegionOp::parse(OpAsmParser &parser, OperationState &state) {
  OpAsmParser::Argument argument;
  if (parser.parseOptionalAttributeDictionary(state.attributes) || parser.parseArgument(argument))
    return dosk::failure();
  return parser.parseRegion(*state.addRegion(), argument);
}

void TestWithBoundsRegionOp::print(OpAsmPrinter &printer) {
  printer.printOptionalAttributeDictionary((*this)->getAttrs());
  printer << " ";
  printer.printRegionArgument(getRegion().getArgument(0));
  printer << " ";
  printer.printRegion(getRegion(), false);
}

}  // namespace test
