// Measures changes to long blocks. The time for a change should not depend on the length of the block.

#include <benchmark/benchmark.h>

#include "bench/Programs.h"
#include "host/Session.h"
#include "pyxo/ir/Block.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/rewrite/PatternRewriter.h"

using namespace pyxo;

namespace {

/// Splits the block behind its first operation, and merges both parts again. Both steps move most of the
/// operations. This is only fast if `Block::splice` doesn't move them one by one.
void splitNearStart(benchmark::State &state) {
  std::unique_ptr<PYXOContext> context = host::makeContext();
  OwnedOperation module =
      host::read(context.get(), pyxo::bench::makeOneBlock(static_cast<size_t>(state.range(0))), "input");
  Block &block = module->getRegion(0).front();
  Operation *second = block.front().getNextNode();
  PatternRewriter rewriter(context.get());
  for (auto _ : state) {
    Block *rest = rewriter.splitBlock(&block, second);
    block.splice(nullptr, *rest, second, nullptr);
    rest->erase();
  }
}

/// Inserts operations before the last one. Each needs an order number between those of its two neighbours.
void insertBeforeLast(benchmark::State &state) {
  std::unique_ptr<PYXOContext> context = host::makeContext();
  for (auto _ : state) {
    state.PauseTiming();
    OwnedOperation module = host::read(context.get(), pyxo::bench::makeOneBlock(10), "input");
    OpBuilder builder(context.get());
    builder.setInsertionPoint(&module->getRegion(0).front().back());
    state.ResumeTiming();
    for (int64_t i = 0; i < state.range(0); ++i)
      builder.create(builder.getUnknownLoc(), "bench.op", ValueRange());
    state.PauseTiming();
    module.reset();
    state.ResumeTiming();
  }
  state.SetItemsProcessed(static_cast<int64_t>(state.iterations()) * state.range(0));
}

BENCHMARK(splitNearStart)->Name("blocks/split near the start")->RangeMultiplier(10)->Range(100, 1'000'000);
BENCHMARK(insertBeforeLast)
    ->Name("blocks/insert before the last")
    ->RangeMultiplier(10)
    ->Range(1'000, 1'000'000);

}  // namespace
