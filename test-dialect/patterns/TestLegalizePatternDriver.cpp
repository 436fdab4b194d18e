#include "pyxo/dialects/StructuralConversions.h"
#include "pyxo/dialects/func/FuncDialect.h"
#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/ir/BuiltinOps.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/ControlFlow.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/ops/Folding.h"
#include "test-dialect/ops/Regions.h"
#include "test-dialect/patterns/ConversionPatterns.h"
#include "test-dialect/patterns/DumpNotifications.h"
#include "test-dialect/patterns/SharedPatterns.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;

namespace {

/// Converts some integer types to nothing, others to another type, and f32 to two f16. All other types stay
/// as they are. Materializations are casts.
class TestTypeConverter : public TypeConverter {
public:
  TestTypeConverter() {
    registerConversion([](Type type, Value, dosk::SmallVectorImpl<Type> &results) -> ConversionResult {
      return convertType(type, results);
    });
    addSourceMaterialization(materializeCast);
    addTargetMaterialization(materializeCast);
  }

private:
  static dosk::LogicalResult convertType(Type type, dosk::SmallVectorImpl<Type> &results) {
    Builder builder(type.getContext());
    if (type.isSignlessInteger(16))
      return dosk::success();
    if (type.isSignlessInteger(64))
      results.push_back(builder.getF64Type());
    else if (type.isInteger(42))
      results.push_back(builder.getIntegerType(43));
    else if (isa<Float32Type>(type))
      results.resize(results.size() + 2, Type(Float16Type::get(type.getContext())));
    else if (!type.isInteger(24))
      results.push_back(type);
    return dosk::success();
  }
  static Value materializeCast(OpBuilder &builder, Type resultType, ValueRange inputs, Location location) {
    return builder.create<TestCastOp>(location, resultType, inputs)->getResult(0);
  }
};

/// Runs a dialect conversion with the dialect's rules and conversion patterns. Remarks show the result.
struct TestLegalizePatternDriver : TestPass<TestLegalizePatternDriver> {
  enum class ConversionMode { Analysis, Full, Partial };
  using FoldingMode = DialectConversionFoldingMode;

  static constexpr const char *argument = "test-legalize-patterns";
  static constexpr const char *description = "Run test dialect legalization patterns";
  void getDependentDialects(DialectRegistry &registry) const override {
    registry.insert<func::FuncDialect, TestDialect>();
  }

  Option<ConversionMode> mode{*this,
                              "test-legalize-mode",
                              "The legalization mode to use with the test driver",
                              ConversionMode::Partial,
                              {{"analysis", ConversionMode::Analysis, "Perform an analysis conversion"},
                               {"full", ConversionMode::Full, "Perform a full conversion"},
                               {"partial", ConversionMode::Partial, "Perform a partial conversion"}}};
  Option<FoldingMode> foldingMode{*this,
                                  "test-legalize-folding-mode",
                                  "The folding mode to use with the test driver",
                                  FoldingMode::BeforePatterns,
                                  {{"never", FoldingMode::Never, "Never attempt to fold"},
                                   {"before-patterns", FoldingMode::BeforePatterns,
                                    "Only attempt to fold not legal operations before applying patterns"},
                                   {"after-patterns", FoldingMode::AfterPatterns,
                                    "Only attempt to fold not legal operations after applying patterns"}}};
  Option<bool> allowPatternRollback{*this, "allow-pattern-rollback", "Allow pattern rollback", true};
  Option<bool> attachMaterializationKind{*this, "attach-debug-materialization-kind",
                                         "Attach materialization kind to unrealized_conversion_cast ops",
                                         false};
  Option<bool> buildMaterializations{*this, "build-materializations",
                                     "If set to 'false', leave unrealized_conversion_cast ops in place",
                                     true};

  void runOnOperation() override {
    TestTypeConverter converter;
    RewritePatternSet patterns(getContext());
    populateWithGenerated(patterns);
    addRegionConversions(patterns);
    addReplacementConversions(patterns, converter);
    addOneToManyConversions(patterns, converter);
    populateAnyFunctionOpInterfaceTypeConversionPattern(patterns, converter);
    populateCallOpTypeConversionPattern(patterns, converter);
    ConversionTarget target(getContext());
    fillTarget(target, converter);

    DumpNotifications listener;
    dosk::SetVector<Operation *> operations;
    ConversionConfig config;
    config.listener = &listener;
    config.buildMaterializations = buildMaterializations;
    config.allowPatternRollback = allowPatternRollback;
    config.foldingMode = foldingMode;
    config.attachDebugMaterializationKind = attachMaterializationKind;
    switch (mode) {
    case ConversionMode::Full:
      target.setLegalityCallback([](Operation *op) { return isMarked(op, "test.dynamically_legal"); });
      if (failed(applyFullConversion(getOperation(), target, std::move(patterns), config)))
        getOperation()->emitRemark("applyFullConversion failed");
      return;
    case ConversionMode::Partial:
      config.unlegalizedOps = &operations;
      if (failed(applyPartialConversion(getOperation(), target, std::move(patterns), config)))
        getOperation()->emitRemark("applyPartialConversion failed");
      return remarkOn(operations, "is not legalizable");
    case ConversionMode::Analysis:
      config.legalizableOps = &operations;
      if (failed(applyAnalysisConversion(getOperation(), target, std::move(patterns), config)))
        return signalPassFailure();
      return remarkOn(operations, "is legalizable");
    }
  }

private:
  static bool isMarked(Operation *op, dosk::StringRef name) {
    return static_cast<bool>(op->getAttrOfType<UnitAttr>(name));
  }
  static bool hasF64Result(Operation *op) {
    return op->getNumResults() == 1 && isa<Float64Type>(op->getResult(0).getType());
  }
  static bool hasF64Operand(Operation *op) {
    return op->getNumOperands() == 1 && isa<Float64Type>(op->getOperand(0).getType());
  }
  static bool hasF32Operand(Operation *op) {
    for (Type type : op->getOperandTypes())
      if (isa<Float32Type>(type))
        return true;
    return false;
  }

  static void fillTarget(ConversionTarget &target, const TypeConverter &converter) {
    target.addLegalOp<ModuleOp, LegalOpA, LegalOpB, LegalOpC, TestCastOp, TestValidOp, TerminatorOp,
                      TestOpConstant, OneRegionOp, TestValidProducerOp, TestValidConsumerOp>();
    target.setOpAction("test.legal_op", ConversionTarget::LegalizationAction::Legal);
    target.addIllegalOp<ILLegalOpF, TestRegionBuilderOp, TestOpWithRegionFold>();

    target.addDynamicallyLegalOp<TestReturnOp>([](TestReturnOp op) { return !hasF32Operand(op); });
    target.addDynamicallyLegalOp<func::FuncOp>(
        [&](func::FuncOp op) { return converter.isSignatureLegal(op.getFunctionType()); });
    target.addDynamicallyLegalOp<func::CallOp>(
        [&](func::CallOp op) { return converter.isLegal(op.getOperation()); });
    for (const char *name : {"test.value_replace", "test.post_order_legalization"})
      target.addDynamicallyLegalOp(name, [](Operation *op) { return op->hasAttr("is_legal"); });
    target.addDynamicallyLegalOp<ILLegalOpG>([](ILLegalOpG) { return false; });
    target.addDynamicallyLegalOp<TestTypeProducerOp>([](TestTypeProducerOp op) { return hasF64Result(op); });
    target.addDynamicallyLegalOp<TestTypeConsumerOp>([](TestTypeConsumerOp op) { return hasF64Operand(op); });
    for (dosk::StringRef name : {func::FuncOp::getOperationName(), ModuleOp::getOperationName()})
      target.markOpRecursivelyLegal(name,
                                    [](Operation *op) { return isMarked(op, "test.recursively_legal"); });
    target.addDynamicallyLegalOp<TestRecursiveRewriteOp>(
        [](TestRecursiveRewriteOp op) { return op.getDepth() == 0; });
    target.addDynamicallyLegalOp<TestOpInPlaceSelfFold>(
        [](TestOpInPlaceSelfFold op) { return op.getFolded(); });
    target.addDynamicallyLegalOp<ConvertBlockArgsOp>([](ConvertBlockArgsOp op) { return op.getIsLegal(); });
  }
};

}  // namespace

namespace test {

void registerTestLegalizePatternDriver() { PassRegistration<TestLegalizePatternDriver>(); }

}  // namespace test
