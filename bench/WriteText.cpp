/*
 * Builds a text of 100000 operations from a pattern, parses and verifies it once, then times only
 * the printing of the module into a new buffer in each iteration. The patterns share this path, so
 * their times differ by the form of the operation alone. One more benchmark appends similar lines
 * to a string by hand, which shows how much of the time is plain text building.
 */
#include <benchmark/benchmark.h>

#include "pyxo/dialects/AllDialects.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/Printer.h"

// Measures printing. `items_per_second` counts operations.

namespace {

constexpr int writtenOperations = 100000;

/// Measures the printing of many operations, which are all created from `pattern`. In the pattern, `<` and
/// `~` stand for the values of the two previous operations.
void writeOperations(benchmark::State &state, const std::string &pattern) {
  // Written out because the first line made from the pattern needs two earlier values.
  std::string text = "%0 = \"test.op\"() : () -> i32\n%1 = \"test.op\"() : () -> i32\n";
  for (int line = 2; line < writtenOperations; ++line) {
    text += "%" + std::to_string(line) + " = ";
    for (char c : pattern) {
      if (c == '<' || c == '~')
        text += "%" + std::to_string(line - (c == '<' ? 2 : 1));
      else
        text += c;
    }
    text += '\n';
  }

  pyxo::DialectRegistry registry;
  pyxo::registerAllDialects(registry);
  pyxo::PYXOContext context(registry);
  context.allowUnregisteredDialects();
  pyxo::OwnedOperation module = pyxo::parseSourceText(&context, "benchmark", text);
  if (!module || failed(pyxo::verify(module.get()))) {
    state.SkipWithError("the text is wrong");
    return;
  }

  pyxo::PrintOptions options;
  // True because of the check above, and nothing changes the module after it.
  options.isVerified = true;
  uint64_t size = 0;
  for (auto _ : state) {
    dosk::raw_buffer_ostream stream;
    pyxo::printOperation(module.get(), stream, options);
    // Each iteration prints the same module, so the last size stands for all.
    size = stream.tell();
  }
  state.SetItemsProcessed(state.iterations() * writtenOperations);
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * size));
}

BENCHMARK_CAPTURE(writeOperations, plain, "\"test.op\"(<, ~) : (i32, i32) -> i32")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(writeOperations, attributes, "\"test.op\"(<, ~) {a = 1 : i32, b} : (i32, i32) -> i32")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(writeOperations, custom, "arith.constant 7 : i32")->Unit(benchmark::kMillisecond);

/// For comparison with the benchmark `plain`: writes similar lines, but without IR and printer.
void writeTextAlone(benchmark::State &state) {
  for (auto _ : state) {
    std::string text;
    for (int line = 0; line < writtenOperations; ++line) {
      text += "  %";
      text += std::to_string(line);
      text += " = \"test.op\"(%";
      text += std::to_string(line);
      text += ", %";
      text += std::to_string(line);
      text += ") : (i32, i32) -> i32\n";
    }
    benchmark::DoNotOptimize(text);
  }
  state.SetItemsProcessed(state.iterations() * writtenOperations);
}
BENCHMARK(writeTextAlone)->Unit(benchmark::kMillisecond);

}  // namespace
