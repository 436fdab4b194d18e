#pragma once

#include "RewritingTest.h"
#include "dosk/Stream.h"
#include "pyxo/dialects/cf/ControlFlowDialect.h"
#include "pyxo/dialects/func/FuncDialect.h"
#include "pyxo/rewrite/DialectConversion.h"

namespace pyxo {

/// Converts integer types to f32, and inserts "x.cast" where a user expects another type than the value has.
/// The function that takes a `Value` checks that the value is in a block, because such functions may look up
/// where a value is defined.
struct CastingConverter : TypeConverter {
  CastingConverter() {
    addConversion([](Type type) { return type; });
    addConversion([](IntegerType type) -> Type { return Float32Type::get(type.getContext()); });
    addConversion([](Value value) -> std::optional<Type> {
      EXPECT_TRUE(value.getParentBlock());
      return std::nullopt;
    });
    addSourceMaterialization([](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
      return builder.create(location, "x.cast", inputs, type)->getResult(0);
    });
    addTargetMaterialization([](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
      return builder.create(location, "x.cast", inputs, type)->getResult(0);
    });
  }
};

/// Keeps all types. If a value was replaced by several values or by a value of another type, "x.join"
/// creates a value of the original type.
struct SplittingConverter : TypeConverter {
  SplittingConverter() {
    addConversion([](Type type) { return type; });
    addSourceMaterialization([](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
      return builder.create(location, "x.join", inputs, type)->getResult(0);
    });
  }
};

struct FunctionConversion : ConversionPattern {
  using Function = std::function<dosk::LogicalResult(Operation *, dosk::ArrayRef<ValueRange>,
                                                     ConversionPatternRewriter &)>;
  FunctionConversion(const TypeConverter &converter, PYXOContext *context, dosk::StringRef root,
                     Function function)
      : ConversionPattern(converter, root, 1, context), function(std::move(function)) {}
  using ConversionPattern::matchAndRewrite;
  dosk::LogicalResult matchAndRewrite(Operation *op, dosk::ArrayRef<ValueRange> operands,
                                      ConversionPatternRewriter &rewriter) const override {
    return function(op, operands, rewriter);
  }
  Function function;
};

/// The base of the tests of dialect conversion. These are sorted by subject, in `Conversion*Test.cpp`.
class DialectConversionTest : public RewritingTest {
protected:
  DialectConversionTest() {
    context.getOrLoadDialect<func::FuncDialect>();
    context.getOrLoadDialect<cf::ControlFlowDialect>();
    target.setLegalityCallback([](Operation *op) -> std::optional<bool> {
      for (Value operand : op->getOperands())
        EXPECT_TRUE(operand.getParentBlock());
      return std::nullopt;
    });
  }

  std::string print() {
    std::string text;
    dosk::raw_string_ostream stream(text);
    module->print(stream);
    return text;
  }

  /// Runs a conversion, and suppresses its diagnostics.
  template <class Convert>
  dosk::LogicalResult convert(Convert &&apply) {
    DiagnosticSilence silence;
    return apply(module.get(), target, takePatterns(), config);
  }

  /// Adds a pattern that replaces the operation `from` by `to`, with its first operand and its result types
  /// converted.
  void addConversion(const TypeConverter &converter, dosk::StringRef from, dosk::StringRef to) {
    patterns.add<FunctionConversion>(
        converter, &context, from, [&converter, to](Operation *op, auto operands, auto &rewriter) {
          dosk::SmallVector<Type, 1> types;
          if (failed(converter.convertTypes(op->getResultTypes(), types)))
            return dosk::failure();
          ValueRange operand = operands.empty() ? ValueRange() : operands[0];
          rewriter.replaceOp(op, rewriter.create(op->getLoc(), to, operand, TypeRange(types)));
          return dosk::success();
        });
  }

  ConversionTarget target{&context};
  ConversionConfig config;
  /// For functions in a list of cases that need the converter of the current case.
  const TypeConverter *converterInUse = nullptr;
};

}  // namespace pyxo
