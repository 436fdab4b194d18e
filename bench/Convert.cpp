// Measures how the time of a dialect conversion grows with the program. In one program, every value gets a
// new type. In the others, many loops use the same outer value, which the conversion replaces or drops.

#include <benchmark/benchmark.h>

#include "host/Session.h"
#include "pyxo/rewrite/DialectConversion.h"

using namespace pyxo;
using dosk::ArrayRef;
using dosk::LogicalResult;

namespace {

/// Converts i32 to i64, and drops i1.
struct Converter : TypeConverter {
  Converter() {
    // Success without a pushed type means that the value is dropped, as for i1. Only the width
    // counts: 32 bits become i64, and other widths such as 64 keep their type, so a converted type
    // converts to itself.
    addConversion([](Type type, dosk::SmallVectorImpl<Type> &results) -> ConversionResult {
      unsigned width = type.getIntOrFloatBitWidth();
      if (width != 1)
        results.push_back(width == 32 ? IntegerType::get(type.getContext(), 64) : type);
      return dosk::success();
    });
    // The same cast serves both directions, between old types and converted ones. It has exactly
    // one result.
    auto makeCast = [](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
      return builder.create(location, "bench.cast", inputs, type)->getResult(0);
    };
    addSourceMaterialization(makeCast);
    addTargetMaterialization(makeCast);
  }
};

/// Replaces "bench.old" by "bench.new", with converted types.
struct Rebuild : ConversionPattern {
  Rebuild(const TypeConverter &converter, PYXOContext *context)
      : ConversionPattern(converter, "bench.old", 1, context) {}
  using ConversionPattern::matchAndRewrite;
  LogicalResult matchAndRewrite(Operation *op, ArrayRef<ValueRange> operands,
                                ConversionPatternRewriter &rewriter) const override {
    // An operand arrives as a range, since its value may have been replaced by several values or
    // by none. Appending the ranges skips empty ones, so a use of a dropped i1 ends up without an
    // operand.
    dosk::SmallVector<Value, 4> values;
    for (ValueRange range : operands)
      values.append(range.begin(), range.end());
    dosk::SmallVector<Type, 2> types;
    for (OpResult result : op->getResults())
      if (failed(getTypeConverter()->convertType(Value(result), types)))
        return dosk::failure();
    Operation *made = rewriter.create(op->getLoc(), "bench.new", ValueRange(values), TypeRange(types));
    // Gives one range of replacements for the one result that each "bench.old" has here. The range
    // is empty if that result was dropped.
    rewriter.replaceOpWithMultiple(op, {ValueRange(made->getResults())});
    return dosk::success();
  }
};

/// Each operation uses the results of the two previous operations.
std::string makeReplacedUses(size_t operations) {
  std::string text = "%0 = \"bench.old\"() : () -> i32\n%1 = \"bench.old\"() : () -> i32\n";
  for (size_t i = 2; i < operations; ++i)
    text += "%" + std::to_string(i) + " = \"bench.old\"(%" + std::to_string(i - 1) + ", %" +
            std::to_string(i - 2) + ") : (i32, i32) -> i32\n";
  return text;
}

/// All loops use the same value.
std::string makeLoops(size_t loops, dosk::StringRef type) {
  std::string use = "\"bench.old\"(%0) : (" + type.str() + ") -> i32\n";
  std::string text = "%0 = \"bench.old\"() : () -> " + type.str() + "\n";
  // Each loop has its own scope, so %1 and %2 can be defined again. A loop makes three operations:
  // itself and two uses of the outer %0.
  for (size_t i = 0; i < loops; ++i)
    text += "\"bench.loop\"() ({\n%1 = " + use + "%2 = " + use + "}) : () -> ()\n";
  return text;
}

// The context, the converter and the target serve all iterations, but the module and the patterns
// don't: the conversion rewrites the module and takes over the patterns.
void convert(benchmark::State &state, const std::string &text) {
  std::unique_ptr<PYXOContext> context = host::makeContext();
  context->allowUnregisteredDialects();
  Converter converter;
  ConversionTarget target(context.get());
  target.setOpAction("bench.old", ConversionTarget::LegalizationAction::Illegal);
  size_t operations = 0;
  for (auto _ : state) {
    state.PauseTiming();
    OwnedOperation module = host::read(context.get(), text, "input");
    RewritePatternSet patterns(context.get());
    patterns.add<Rebuild>(converter, context.get());
    // Starts again for each module. Otherwise the count would add up over the iterations, and be
    // multiplied by their number once more below.
    operations = 0;
    module->walk([&](Operation *) { ++operations; });
    state.ResumeTiming();
    if (failed(applyPartialConversion(module.get(), target, std::move(patterns))))
      state.SkipWithError("the conversion fails");
    state.PauseTiming();
    module.reset();
    state.ResumeTiming();
  }
  state.SetItemsProcessed(static_cast<int64_t>(state.iterations() * operations));
}

void convertUses(benchmark::State &state) { convert(state, makeReplacedUses(static_cast<size_t>(state.range(0)))); }
void convertLoops(benchmark::State &state) {
  convert(state, makeLoops(static_cast<size_t>(state.range(0)), "i32"));
}
void convertLoopsWithoutValue(benchmark::State &state) {
  convert(state, makeLoops(static_cast<size_t>(state.range(0)), "i1"));
}

// The second size is ten times the first. If the time per operation stays the same, it takes ten
// times as long.
BENCHMARK(convertUses)->Arg(40'000)->Arg(400'000)->Unit(benchmark::kMillisecond);
BENCHMARK(convertLoops)->Arg(2'000)->Arg(20'000)->Unit(benchmark::kMillisecond);
BENCHMARK(convertLoopsWithoutValue)->Arg(2'000)->Arg(20'000)->Unit(benchmark::kMillisecond);

}  // namespace
