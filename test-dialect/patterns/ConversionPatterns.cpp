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
    auto pattern = converter ? std::make_unique<FunctionConversion>(*converter, function, context)
                             : std::make_unique<FunctionConversion>(function, context);
    pattern->setDebugName(function.name);
    patterns.add(std::move(pattern));
  }
}

void test::remarkOn(const dosk::SetVector<Operation *> &operations, dosk::StringRef verdict) {
  for (Operation *op : operations)
    op->emitRemark() << "op '" << op->getName() << "' " << verdict;
}
