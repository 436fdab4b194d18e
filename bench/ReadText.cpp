#include <benchmark/benchmark.h>

#include "pyxo/dialects/AllDialects.h"
#include "pyxo/text/Parser.h"

// Measures reading text. `items_per_second` counts operations.

namespace {

constexpr int operationCount = 100000;

/// Reads many lines that are made from a pattern: `@` is replaced by the number of the line, `<` and `~` by
/// the numbers of the two previous lines.
void readLines(benchmark::State &state, const std::string &pattern) {
  std::string text = "%0 = \"test.op\"() : () -> i32\n%1 = \"test.op\"() : () -> i32\n";
  for (int line = 2; line < operationCount; ++line) {
    for (char c : pattern) {
      if (c == '@' || c == '<' || c == '~')
        text += std::to_string(line - (c == '<' ? 2 : c == '~' ? 1 : 0));
      else
        text += c;
    }
    text += '\n';
  }

  pyxo::DialectRegistry registry;
  pyxo::registerAllDialects(registry);
  for (auto _ : state) {
    pyxo::PYXOContext context(registry);
    context.allowUnregisteredDialects();
    pyxo::OwnedOperation module = pyxo::parseSourceText(&context, "benchmark", text);
    if (!module)
      state.SkipWithError("the text is wrong");
    benchmark::DoNotOptimize(module);
  }
  state.SetItemsProcessed(state.iterations() * operationCount);
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * text.size()));
}

BENCHMARK_CAPTURE(readLines, plain, "%@ = \"test.op\"(%<, %~) : (i32, i32) -> i32")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(readLines, attributes, "%@ = \"test.op\"(%<, %~) {a = 1 : i32, b} : (i32, i32) -> i32")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(readLines, named, "%v@ = \"test.op\"(%0, %1) : (i32, i32) -> i32")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(readLines, custom, "%@ = arith.constant @ : i32")->Unit(benchmark::kMillisecond);

}  // namespace
