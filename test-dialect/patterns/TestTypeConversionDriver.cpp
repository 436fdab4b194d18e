/*
 * Tests a dialect conversion whose type converter keeps, replaces, widens or removes values,
 * depending on their type and sometimes on the function around them. The patterns rewrite
 * operations with the types that this converter gives, and several legality rules of the target
 * ask the same converter, so both sides agree on when an operation is done. Where old and new
 * types meet, the converter's materializations create producers or casts. The converter lives in
 * the pass's run method and is shared by reference, so it must outlive the patterns and the
 * target's callbacks.
 */
#include "pyxo/dialects/StructuralConversions.h"
#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/interfaces/FunctionOpInterface.h"
#include "pyxo/ir/BuiltinOps.h"
#include "pyxo/ir/Nesting.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/behaviour/Recursive.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/patterns/ConversionPatterns.h"
#include "test-dialect/patterns/TestPass.h"
#include "test-dialect/patterns/Validity.h"
#include "test-dialect/types/Compound.h"

using namespace pyxo;
using namespace test;
using dosk::failure;
using dosk::LogicalResult;
using dosk::success;

// The type converter.

/// The name of the type that every recursive type is converted to.
constexpr dosk::StringRef convertedName = "outer_converted_type";

// Goes by the name alone and doesn't look at the body.
static bool isConverted(Type type) {
  auto recursive = dyn_cast<TestRecursiveType>(type);
  return recursive && recursive.getName() == convertedName;
}

/// Converts a 37-bit integer depending on the function that contains the value: its attribute "increment" is
/// added to the width.
static TypeConverter::ConversionResult convertByIncrement(Value value, dosk::SmallVectorImpl<Type> &results) {
  // No answer lets the converter try its other rules, whereas the failures below end the
  // conversion of this value.
  if (!value.getType().isInteger(37))
    return std::nullopt;
  // Climbs to the nearest enclosing function. A value without a region, or outside of any
  // function, ends with a null `parent` and therefore without an increment.
  Region *region = value.getParentRegion();
  Operation *parent = region ? region->getParentOp() : nullptr;
  while (parent && !isa<FunctionOpInterface>(parent))
    parent = parent->getParentOp();
  auto increment = parent ? parent->getAttrOfType<IntegerAttr>("increment") : IntegerAttr();
  if (!increment)
    return failure();
  // The sum is formed with unsigned numbers, where wrapping is well defined, and then checked as a
  // signed number. An increment of 1 gives i38, which the converter's integer rule keeps; -37
  // gives 0 and is rejected, as is any negative sum.
  uint32_t width = 37 + static_cast<uint32_t>(increment.getValue().getSExtValue());
  if (static_cast<int32_t>(width) <= 0)
    return failure();
  results.push_back(IntegerType::get(value.getContext(), width));
  return success();
}

namespace {

/// A converter with every kind of rule.
class IncrementingConverter : public TypeConverter {
public:
  IncrementingConverter() {
    // Serves as the fallback, because later rules are asked first. Returning a null type makes the
    // conversion fail for types that no other rule handles.
    addConversion([](Type type) -> Type {
      bool isConvertible = isa<BFloat16Type, Float16Type, Float32Type, Float64Type>(type);
      return isConvertible ? Type(Float64Type::get(type.getContext())) : Type();
    });
    addConversion([](IndexType type) -> Type { return type; });
    // Keeps i1 and i38, and removes values of other integer types. Values of type i37 never get here:
    // `convertByIncrement` is asked first.
    addConversion([](IntegerType type, dosk::SmallVectorImpl<Type> &results) -> ConversionResult {
      // Success without a result means that the value is converted to nothing: i38 yields one
      // type, i32 yields an empty list.
      if (type.getWidth() == 1 || type.getWidth() == 38)
        results.push_back(type);
      return success();
    });
    // Captures the converter because the rule calls back into it for the body and tracks nested
    // types in `underWay`.
    addConversion([this](TestRecursiveType type) { return convertRecursive(type); });
    addConversion(
        [](Value value, dosk::SmallVectorImpl<Type> &results) { return convertByIncrement(value, results); });

    addSourceMaterialization(makeOldValue);
    addTargetMaterialization(
        [](OpBuilder &builder, Type type, ValueRange inputs, Location location) -> Value {
          // A null value tells the conversion that no cast can be built here. Only a single value
          // of type i37 is accepted, which is the type that `convertByIncrement` handles.
          if (inputs.size() != 1 || !inputs[0].getType().isInteger(37))
            return Value();
          return UnrealizedConversionCastOp::create(builder, location, type, inputs)->getResult(0);
        });
  }

private:
  /// Returns null on failure.
  Type convertRecursive(TestRecursiveType type) {
    // Makes the rule stable: converting a type that is already converted gives the same type.
    if (isConverted(type))
      return type;
    // Inside itself, the type becomes a `SimpleAType`, so that the conversion ends.
    for (Type outer : underWay)
      if (outer == type)
        return SimpleAType::get(type.getContext());
    // Fails if the types are nested too deeply. The verifier may miss such types, see `deepestNesting`.
    if (underWay.size() == pyxo::detail::deepestNesting)
      return Type();
    // Has to be recorded before the body is converted, since `convertType` can lead back to this
    // method for the same type. It is removed before the outcome is checked, so a failure leaves
    // no stale entry behind.
    underWay.push_back(type);
    auto converted = TestRecursiveType::get(type.getContext(), convertedName);
    Type body = type.getBody() ? convertType(type.getBody()) : Type();
    underWay.pop_back();
    // Fails for a missing body, for a body that can't be converted, and if the new type refuses
    // the body.
    return body && succeeded(converted.setBody(body)) ? Type(converted) : Type();
  }

  static Value makeOldValue(OpBuilder &builder, Type type, ValueRange inputs, Location location) {
    if (!type)
      return Value();
    Type input = inputs.size() == 1 ? inputs[0].getType() : Type();
    // Without inputs, the old value was converted to nothing, so a new producer supplies an i32 or
    // i64 for its remaining uses.
    if (inputs.empty() && (type.isInteger(32) || type.isInteger(64)))
      return builder.create<TestTypeProducerOp>(location, type)->getResult(0);
    // Casts one f64 back to f32, for example, or one integer to another integer type, but refuses
    // f64 to f16. Several inputs leave `input` null and are refused as well.
    if (input && ((isa<Float64Type>(input) && !isa<Float16Type>(type)) ||
                  (isa<IntegerType>(type) && isa<IntegerType>(input))))
      return builder.create<TestCastOp>(location, type, inputs)->getResult(0);
    return Value();
  }

  /// The recursive types that are being converted.
  dosk::SmallVector<Type, 2> underWay;
};

// The patterns.

/// Replaces the operand of a consumer by the converted value, in place.
struct TestTypeConsumerForward : OpConversionPattern<TestTypeConsumerOp> {
  using OpConversionPattern::OpConversionPattern;
  LogicalResult matchAndRewrite(TestTypeConsumerOp op, OpAdaptor adaptor,
                                ConversionPatternRewriter &rewriter) const final {
    // The change is made through the rewriter, so that the conversion knows of it and can take it
    // back.
    rewriter.modifyOpInPlace(op, [&] { op->setOperands(adaptor.getOperands()); });
    return success();
  }
};

struct TestTypeConversionProducer : OpConversionPattern<TestTypeProducerOp> {
  using OpConversionPattern::OpConversionPattern;
  LogicalResult matchAndRewrite(TestTypeProducerOp op, OpAdaptor,
                                ConversionPatternRewriter &rewriter) const final {
    Type type = op->getResult(0).getType();
    Type newType;
    // Picks the new type by the old one: f32 becomes f64, i16 becomes i64, and a recursive type
    // becomes what the converter says. Other types, such as i32, leave `newType` null.
    if (isa<FloatType>(type)) {
      newType = rewriter.getF64Type();
    } else if (type.isInteger(16)) {
      newType = rewriter.getI64Type();
    } else if (isa<TestRecursiveType>(type)) {
      newType = getTypeConverter()->convertType(type);
      // An unchanged type would lead to an identical producer, and so to no progress.
      if (newType == type)
        return failure();
    }
    // Also catches a recursive type that the converter could not convert.
    if (!newType)
      return failure();
    rewriter.replaceOpWithNewOp<TestTypeProducerOp>(op, newType);
    return success();
  }
};

/// Converts a region, then fails.
struct TestSignatureConversionUndo : OpConversionPattern<TestSignatureConversionUndoOp> {
  using OpConversionPattern::OpConversionPattern;
  LogicalResult matchAndRewrite(TestSignatureConversionUndoOp op, OpAdaptor,
                                ConversionPatternRewriter &rewriter) const final {
    (void)rewriter.convertRegionTypes(&op->getRegion(0), *getTypeConverter());
    // Fails after the block arguments may have changed, which leaves it to the conversion to undo
    // that work.
    return failure();
  }
};

/// Converts a signature with a type converter that the conversion doesn't know.
class TestTestSignatureConversionNoConverter
    : public OpConversionPattern<TestSignatureConversionNoConverterOp> {
public:
  // The base class gets only the context, so the conversion sees a pattern without a converter.
  // The reference is kept for the pattern's own use and must stay valid as long as the pattern.
  TestTestSignatureConversionNoConverter(const TypeConverter &converter, PYXOContext *context)
      : OpConversionPattern(context), converter(converter) {}
  LogicalResult matchAndRewrite(TestSignatureConversionNoConverterOp op, OpAdaptor,
                                ConversionPatternRewriter &rewriter) const final {
    Region &region = op->getRegion(0);
    TypeConverter::SignatureConversion conversion(region.getNumArguments());
    // The check for an empty region also protects the access to its first block below.
    if (region.empty() || failed(converter.convertSignatureArgs(region.getArgumentTypes(), conversion)))
      return failure();
    // Changing the block arguments affects whether `op` is legal, as the target tests the argument
    // types of this region.
    rewriter.modifyOpInPlace(op, [&] { rewriter.applySignatureConversion(&region.front(), conversion); });
    return success();
  }

private:
  const TypeConverter &converter;
};

}  // namespace

static LogicalResult replaceWithLegalOp(Operation *op, OperandRanges operands, const TypeConverter *,
                                        ConversionPatternRewriter &rewriter) {
  // An operand can be converted to any number of values, for example none for an i32, so the range
  // is checked before its first value is read. Operations with results are refused because the
  // replacement provides none, and so are those that end their block.
  if (operands.empty() || operands[0].empty() || isa<TokenType>(operands[0].front().getType()) ||
      op->getNumResults() != 0 || endsItsBlock(op))
    return failure();
  // If the first operand became several values, only the first of them is passed on.
  rewriter.replaceOpWithNewOp<LegalOpD>(op, operands[0].front());
  return success();
}

// Keeps the result type and leaves its conversion to another pattern. For f32, the new producer is
// still illegal, and `TestTypeConversionProducer` then turns it into one for f64.
static LogicalResult replaceOtherProducer(TestAnotherTypeProducerOp op, PatternRewriter &rewriter) {
  rewriter.replaceOpWithNewOp<TestTypeProducerOp>(op, op->getResult(0).getType());
  return success();
}

// The pass.

namespace {

struct TestTypeConversionDriver : TestPass<TestTypeConversionDriver> {
  static constexpr const char *argument = "test-legalize-type-conversion";
  static constexpr const char *description =
      "Test various type conversion functionalities in DialectConversion";
  void getDependentDialects(DialectRegistry &registry) const override { registry.insert<TestDialect>(); }

  Option<bool> allowPatternRollback{*this, "allow-pattern-rollback", "Allow pattern rollback", true};

  void runOnOperation() override {
    IncrementingConverter converter;
    ConversionTarget target(getContext());
    target.setOpAction("test.context_op", ConversionTarget::LegalizationAction::Legal);
    target.addLegalOp<LegalOpD>();
    // Accepts the types that `TestTypeConversionProducer` creates, so its results are not
    // converted again.
    target.addDynamicallyLegalOp<TestTypeProducerOp>([](TestTypeProducerOp op) {
      Type type = op->getResult(0).getType();
      return isa<Float64Type>(type) || type.isInteger(64) || isConverted(type);
    });
    target.addDynamicallyLegalOp<func::FuncOp>(
        [&](func::FuncOp op) { return converter.isSignatureLegal(op.getFunctionType()); });
    // Accepts casts from f64 to f32, such as those that `makeOldValue` builds to recover an old
    // f32 value.
    target.addDynamicallyLegalOp<TestCastOp>([](TestCastOp op) {
      return op->getNumOperands() != 0 && isa<Float64Type>(op->getOperand(0).getType()) &&
             isa<Float32Type>(op->getResult(0).getType());
    });
    // The pattern for this operation has no converter known to the conversion, so legality is
    // tested with the converter directly.
    target.addDynamicallyLegalOp<TestSignatureConversionNoConverterOp>(
        [&](TestSignatureConversionNoConverterOp op) {
          return converter.isLegal(op->getRegion(0).getArgumentTypes());
        });

    RewritePatternSet patterns(getContext());
    patterns.add<TestTypeConsumerForward, TestTypeConversionProducer, TestSignatureConversionUndo,
                 TestTestSignatureConversionNoConverter>(converter, getContext());
    addConversions(patterns, {{"TestReplaceWithLegalOp", "test.replace_with_legal_op", replaceWithLegalOp}},
                   &converter);
    patterns.add(replaceOtherProducer);
    populateAnyFunctionOpInterfaceTypeConversionPattern(patterns, converter);
    // These two calls also receive the target, so they have to run before the conversion starts.
    scf::populateSCFStructuralTypeConversionsAndLegality(converter, patterns, target);
    cf::populateCFStructuralTypeConversionsAndLegality(converter, patterns, target);

    ConversionConfig config;
    config.allowPatternRollback = allowPatternRollback;
    if (failed(applyPartialConversion(getOperation(), target, std::move(patterns), config)))
      signalPassFailure();
  }
};

}  // namespace

namespace test {

void registerTestTypeConversionDriver() { PassRegistration<TestTypeConversionDriver>(); }

}  // namespace test
