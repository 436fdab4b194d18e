// Measures inlining as the number of functions grows.

#include <benchmark/benchmark.h>

#include "host/Session.h"
#include "pyxo/rewrite/Inliner.h"

using namespace pyxo;

namespace {

/// Many functions, and one function that calls each of them.
std::string makeCalls(size_t functions) {
  // Collects the functions and their calls separately, since all calls go into one body at the
  // end. For i = 3, this adds @f3, which returns its argument, and a call whose result is %3.
  std::string text;
  std::string calls;
  for (size_t i = 0; i < functions; ++i) {
    std::string number = std::to_string(i);
    text += "func.func @f" + number + "(%a: i32) -> i32 {\n  \"test.return\"(%a) : (i32) -> ()\n}\n";
    calls += "  %" + number + " = func.call @f" + number + "(%a) : (i32) -> i32\n";
  }
  return text + "func.func @main(%a: i32) {\n" + calls + "  \"test.return\"() : () -> ()\n}\n";
}

// Inlining changes the module, so each iteration reads a new one. Only `inlineCalls` runs while
// the clock does; reading and destroying are left out.
void inlineEachCall(benchmark::State &state) {
  std::string text = makeCalls(static_cast<size_t>(state.range(0)));
  for (auto _ : state) {
    state.PauseTiming();
    std::unique_ptr<PYXOContext> context = host::makeContext();
    OwnedOperation module = host::read(context.get(), std::string(text), "input");
    state.ResumeTiming();
    inlineCalls(module.get());
    state.PauseTiming();
    module.reset();
    context.reset();
    state.ResumeTiming();
  }
  state.SetItemsProcessed(static_cast<int64_t>(state.iterations()) * state.range(0));
}

BENCHMARK(inlineEachCall)
    ->Name("inline/calls of different functions")
    ->RangeMultiplier(10)
    ->Range(1'000, 100'000)
    ->Unit(benchmark::kMillisecond);

}  // namespace
