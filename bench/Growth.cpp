// Measures how fast modules are read, verified, printed and walked, and how much memory an operation needs.
// Modules are read and printed both as text and as bytecode. Each kind of module grows in one way, such as
// deeper nesting. The time per operation should stay the same.

#include <benchmark/benchmark.h>

#include "bench/Memory.h"
#include "bench/Programs.h"
#include "host/Heap.h"
#include "host/Session.h"
#include "pyxo/bytecode/Bytecode.h"
#include "pyxo/ir/Verifier.h"
#include "pyxo/text/Printer.h"

using namespace pyxo;
using namespace pyxo::bench;

namespace {

// Keeps a module together with its context, and counts its operations. Text that can't be read
// ends the process, as there is nothing to measure without a module.
struct Program {
  explicit Program(std::string text)
      : textSize(text.size()),
        context(host::makeContext()),
        module(host::read(context.get(), std::move(text), "input")) {
    if (!module)
      std::abort();
    module->walk([&](Operation *) { ++operations; });
  }

  // The order of the fields matters. `textSize` must be set before the text is moved away, and the
  // module must be made after its context and destroyed before it.
  size_t textSize;
  std::unique_ptr<PYXOContext> context;
  OwnedOperation module;
  size_t operations = 0;
};

void count(benchmark::State &state, size_t operations, size_t bytes) {
  state.SetItemsProcessed(static_cast<int64_t>(state.iterations() * operations));
  state.SetBytesProcessed(static_cast<int64_t>(state.iterations() * bytes));
}

// Also serves bytecode, which `readBytecodeOf` passes as `text`. Memory is measured once, before
// the timed loop.
void read(benchmark::State &state, const std::string &text) {
  size_t operations = Program(text).operations;
  std::string copy = text;
  // This runs in a child process, so moving `copy` away there leaves it unchanged here. The
  // returned pointer keeps the whole program alive while the held memory is measured.
  MemoryUse memory = measureMemory([&] { return std::make_shared<Program>(std::move(copy)); });
  state.counters["peak B/op"] = static_cast<double>(memory.peak) / static_cast<double>(operations);
  state.counters["held B/op"] = static_cast<double>(memory.held) / static_cast<double>(operations);

  for (auto _ : state) {
    state.PauseTiming();
    // Copies the text again while the clock stands, because reading takes it over.
    copy = text;
    std::unique_ptr<PYXOContext> context = host::makeContext();
    state.ResumeTiming();
    OwnedOperation module = host::read(context.get(), std::move(copy), "input");
    state.PauseTiming();
    module.reset();
    context.reset();
    state.ResumeTiming();
  }
  count(state, operations, text.size());
}

void writeBytecodeOf(benchmark::State &state, const std::string &text) {
  Program program(text);
  size_t size = 0;
  for (auto _ : state) {
    dosk::raw_buffer_ostream output;
    if (failed(writeBytecode(program.module.get(), output)))
      state.SkipWithError("can't be written");
    size = output.str().size();
  }
  count(state, program.operations, size);
  // For example, 0.25 means that the bytecode takes a quarter of the space of the text.
  state.counters["of text"] = static_cast<double>(size) / static_cast<double>(text.size());
}

// The bytecode is written once, outside of the timed loop. The byte rate then refers to the
// bytecode, not to the text that it was made from.
void readBytecodeOf(benchmark::State &state, const std::string &text) {
  dosk::raw_buffer_ostream output;
  if (failed(writeBytecode(Program(text).module.get(), output)))
    state.SkipWithError("can't be written");
  read(state, std::string(output.str()));
}

void verifyModule(benchmark::State &state, const std::string &text) {
  Program program(text);
  for (auto _ : state)
    if (failed(verify(program.module.get())))
      state.SkipWithError("does not verify");
  count(state, program.operations, text.size());
}

void print(benchmark::State &state, const std::string &text) {
  Program program(text);
  PrintOptions options;
  options.isVerified = true;
  size_t size = 0;
  for (auto _ : state) {
    dosk::raw_buffer_ostream output;
    printOperation(program.module.get(), output, options);
    size = output.str().size();
  }
  count(state, program.operations, size);
}

void walk(benchmark::State &state, const std::string &text) {
  Program program(text);
  for (auto _ : state) {
    size_t operands = 0;
    program.module->walk([&](Operation *op) { operands += op->getNumOperands(); });
    // Without a use of the sum, the compiler could remove the work of the loop.
    benchmark::DoNotOptimize(operands);
  }
  count(state, program.operations, text.size());
}

/// A way in which modules grow, such as more operations or deeper nesting.
struct Axis {
  const char *name;
  std::vector<int64_t> sizes;
  std::string (*makeText)(size_t size);
};

// A function has ten operations, so 1,000 of them match 10,000 operations on other axes. For
// depth, the number of operations stays at 100,000 and only the nesting changes: depth 100 means
// 1,000 nests.
const Axis axes[] = {
    {"operations", {10'000, 100'000, 1'000'000}, makeOneBlock},
    {"attributes", {10'000, 100'000, 1'000'000}, makeAttributes},
    {"functions", {1'000, 10'000, 100'000}, makeFunctions},
    {"depth", {1, 10, 100}, [](size_t depth) { return makeNest(100'000, depth); }},
    {"uses", {10'000, 100'000, 1'000'000}, makeUses},
    {"mixture", {10'000, 100'000, 1'000'000}, makeMixture},
};

struct Work {
  const char *name;
  void (*run)(benchmark::State &, const std::string &text);
};

const Work works[] = {{"read", read},   {"read-bytecode", readBytecodeOf},   {"verify", verifyModule},
                      {"print", print}, {"write-bytecode", writeBytecodeOf}, {"walk", walk}};

}  // namespace

// Registers each work with each axis and size, under names such as "read/depth/10", and then runs
// those that the arguments select.
int main(int argumentCount, char **argumentValues) {
  // Prepares the heap as the host does for large inputs.
  host::prepareHeap(size_t(64) << 20);
  for (const Work &work : works)
    for (const Axis &axis : axes)
      for (int64_t size : axis.sizes)
        benchmark::RegisterBenchmark((std::string(work.name) + "/" + axis.name).c_str(),
                                     [&](benchmark::State &state) {
                                       // Makes the text only when the benchmark runs, so that
                                       // unselected ones cost nothing. The captured references
                                       // lead to the global arrays, which outlive these loops.
                                       work.run(state, axis.makeText(static_cast<size_t>(state.range(0))));
                                     })
            ->Arg(size)
            ->Unit(benchmark::kMillisecond);
  // Removes the arguments that the library knows, so that whatever is left is an error.
  benchmark::Initialize(&argumentCount, argumentValues);
  if (benchmark::ReportUnrecognizedArguments(argumentCount, argumentValues))
    return 1;
  benchmark::RunSpecifiedBenchmarks();
}
