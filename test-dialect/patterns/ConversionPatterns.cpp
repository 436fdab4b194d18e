#include "test-dialect/patterns/ConversionPatterns.h"

using namespace pyxo;
using dosk::LogicalResult;

namespace {

class FunctionConversion final : public ConversionPattern {
public:
  FunctionConversion(const test::ConversionFunction &function, PYXOContext *context)
      : ConversionPattern(function.root, function.benefit, context), function(function) {}
  FunctionConversion(const TypeConverter &converter, const test::ConversionFunction &function,
                     PYXOContext *context)
      : ConversionPattern(converter, function.root, function.benefit, context), function(function) {}

  LogicalResult matchAndRewrite(Operation *op, test::Operands operands,
                                ConversionPatternRewriter &rewriter) const final {
    auto convert = std::get<test::ConversionFunction::OneToOne>(function.function);
    return convert(op, operands, getTypeConverter(), rewriter);
  }
  LogicalResult matchAndRewrite(Operation *op, test::OperandRanges operands,
                                ConversionPatternRewriter &rewriter) const final {
    auto *convert = std::get_if<test::ConversionFunction::OneToMany>(&function.function);
    return convert ? (*convert)(op, operands, getTypeConverter(), rewriter)
                   : ConversionPattern::matchAndRewrite(op, operands, rewriter);
  }

private:
  test::ConversionFunction function;
};

}  // namespace

void test::addConversions(RewritePatternSet &patterns, dosk::ArrayRef<ConversionFunction> functions,
                          const TypeConverter *converter) {
  PYXOContext *context = patterns.getContext();
  for (const ConversionFunction &function : functions) {
    if (auto *rewrite = std::get_if<ConversionFunction::Rewrite>(&function.function))
      patterns.add(function.root, *rewrite, function.benefit);
    else if (converter)
      patterns.add<FunctionConversion>(*converter, function, context);
    else
      patterns.add<FunctionConversion>(function, context);
    patterns.getNativePatterns().back()->setDebugName(function.name);
  }
}

void test::remarkOn(const dosk::SetVector<Operation *> &operations, dosk::StringRef verdict) {
  for (Operation *op : operations)
    op->emitRemark() << "op '" << op->getName() << "' " << verdict;
}
