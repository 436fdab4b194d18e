// Measures canonicalization of growing modules, and of chains in which each fold depends on the previous one.
// For comparison, also measures reading alone.

#include <benchmark/benchmark.h>

#include "host/Session.h"
#include "pyxo/pass/PassManager.h"

using namespace pyxo;

namespace {

/// Additions of two values each. Every tenth operation folds to a constant, which its users then use.
std::string makeSums(size_t operations) {
  std::string text =
      "%0 = \"test.constant\"() <{value = 7 : i32}> : () -> i32\n"
      "%1 = \"bench.source\"() : () -> i32\n";
  // The numbers below 2 are already defined above. %11 adds %10 and %9, for example. As %10 folds
  // to the constant, %11 then uses the constant instead.
  for (size_t i = 2; i < operations; ++i) {
    text += "%" + std::to_string(i);
    if (i % 10 == 0)
      text += " = \"test.manual_cpp_op_with_fold\"(%0) : (i32) -> i32\n";
    else
      text += " = \"test.op_commutative2\"(%" + std::to_string(i - 1) + ", %" + std::to_string(i - 2) +
              ") : (i32, i32) -> i32\n";
  }
  return text;
}

/// All operations fold to the same constant: independently, or each one only after the previous one.
std::string makeFolds(size_t operations, bool isChain) {
  std::string text = "%0 = \"test.constant\"() <{value = 7 : i32}> : () -> i32\n";
  // In a chain, %3 takes %2, which must fold first. Otherwise %3 takes %0, which is a constant
  // from the start.
  for (size_t i = 1; i < operations; ++i)
    text += "%" + std::to_string(i) + " = \"test.manual_cpp_op_with_fold\"(%" +
            std::to_string(isChain ? i - 1 : 0) + ") : (i32) -> i32\n";
  return text;
}

/// Equal constants with one use each.
std::string makeConstants(size_t operations) {
  std::string text;
  // Each round writes two operations, hence half as many rounds: 10,000 operations are 5,000
  // constants and 5,000 uses.
  for (size_t i = 0; i < operations / 2; ++i)
    text += "%" + std::to_string(i) +
            " = \"test.constant\"() <{value = 7 : i32}> : () -> i32\n\"bench.use\"(%" + std::to_string(i) +
            ") : (i32) -> ()\n";
  return text;
}

/// Operations that fold and whose results are all used by one operation.
std::string makeWideUse(size_t operations) {
  // The operands and their types grow in step, because the generic form lists one type for each
  // operand. The list starts with %0, the constant itself.
  std::string text = makeFolds(operations, false) + "\"test.return\"(%0";
  std::string types = "i32";
  for (size_t i = 1; i < operations; ++i) {
    text += ", %" + std::to_string(i);
    types += ", i32";
  }
  return text + ") : (" + types + ") -> ()\n";
}

// Times the pass, or reading alone, on a new module in each iteration, since the pass changes the
// module that it gets. `isRead` decides whether the clock starts before or after reading.
void run(benchmark::State &state, const std::string &text, bool isRead, bool isCanonicalized) {
  host::registerPasses();
  PassManager passes;
  // Keeps verification out of the measured time.
  passes.enableVerifier(false);
  passes.addPass(createRegisteredPass("canonicalize"));
  for (auto _ : state) {
    state.PauseTiming();
    std::unique_ptr<PYXOContext> context = host::makeContext();
    // The text is given away when it is read, so each iteration needs a copy, made while the clock
    // stands.
    std::string copy = text;
    if (isRead)
      state.ResumeTiming();
    OwnedOperation module = host::read(context.get(), std::move(copy), "input");
    if (!isRead)
      state.ResumeTiming();
    if (isCanonicalized && failed(passes.run(module.get())))
      state.SkipWithError("the pass failed");
    // Destroys the module before its context, outside of the measured time. The clock must run
    // again at the end, since the next iteration starts by pausing it.
    state.PauseTiming();
    module.reset();
    context.reset();
    state.ResumeTiming();
  }
  // Items are the requested size, not a count of the module: `makeWideUse` makes one operation
  // more, for example.
  state.SetItemsProcessed(static_cast<int64_t>(state.iterations()) * state.range(0));
}

void readSums(benchmark::State &state) {
  run(state, makeSums(static_cast<size_t>(state.range(0))), true, false);
}
void canonicalizeSums(benchmark::State &state) {
  run(state, makeSums(static_cast<size_t>(state.range(0))), false, true);
}
void foldIndependent(benchmark::State &state) {
  run(state, makeFolds(static_cast<size_t>(state.range(0)), false), false, true);
}
void foldChain(benchmark::State &state) {
  run(state, makeFolds(static_cast<size_t>(state.range(0)), true), false, true);
}

void mergeConstants(benchmark::State &state) {
  run(state, makeConstants(static_cast<size_t>(state.range(0))), false, true);
}
void foldIntoOne(benchmark::State &state) {
  run(state, makeWideUse(static_cast<size_t>(state.range(0))), false, true);
}

// Runs with 10,000, 100,000 and 1,000,000 operations, like `canonicalizeSums`, so that the times
// can be compared.
BENCHMARK(readSums)
    ->Name("canonicalize/reading alone")
    ->RangeMultiplier(10)
    ->Range(10'000, 1'000'000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(canonicalizeSums)
    ->Name("canonicalize/one in ten folds")
    ->RangeMultiplier(10)
    ->Range(10'000, 1'000'000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(foldIndependent)
    ->Name("canonicalize/independent folds")
    ->Arg(100'000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(foldChain)->Name("canonicalize/chained folds")->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(mergeConstants)
    ->Name("canonicalize/equal constants")
    ->Arg(10'000)
    ->Arg(100'000)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(foldIntoOne)
    ->Name("canonicalize/folds with one user")
    ->Arg(10'000)
    ->Arg(100'000)
    ->Unit(benchmark::kMillisecond);

}  // namespace
