// Measures the greedy pattern driver on chains of operations, both top-down and bottom-up. In some chains,
// each operation can be rewritten only after the previous one. In others, each operation is replaced by its
// operand, or gets the operand of the previous one. The time for an operation should stay the same as chains
// grow.

#include <benchmark/benchmark.h>

#include "pyxo/ir/OpHandle.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "pyxo/text/Parser.h"

using namespace pyxo;

namespace {

/// Marks an operation if the operation that defines its operand is marked.
bool takeMark(Operation *op) {
  if (op->hasAttr("mark") || !op->getOperand(0).getDefiningOp()->hasAttr("mark"))
    return false;
  op->setAttr("mark", UnitAttr::get(op->getContext()));
  return true;
}

struct FoldInPlaceOp : Op<FoldInPlaceOp> {
  using Op::Op;
  static dosk::StringRef getOperationName() { return "chain.fold_in_place"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) {
    return takeMark(getOperation()) ? getOperation()->getResult(0) : Value();
  }
};

struct FoldToOperandOp : Op<FoldToOperandOp> {
  using Op::Op;
  static dosk::StringRef getOperationName() { return "chain.fold_to_operand"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) { return getOperation()->getOperand(0); }
};

struct ChainDialect : Dialect {
  explicit ChainDialect(PYXOContext *context)
      : Dialect(getDialectNamespace(), context, TypeID::get<ChainDialect>()) {
    addOperations<FoldInPlaceOp, FoldToOperandOp>();
    allowUnregisteredOperations();
  }
  static dosk::StringRef getDialectNamespace() { return "chain"; }
};

dosk::LogicalResult change(Operation *op, PatternRewriter &rewriter) {
  if (!takeMark(op))
    return dosk::failure();
  rewriter.finalizeOpModification(op);
  return dosk::success();
}

dosk::LogicalResult replace(Operation *op, PatternRewriter &rewriter) {
  rewriter.replaceOp(op, op->getOperands());
  return dosk::success();
}

/// Like (x + a) + b -> x + (a + b).
dosk::LogicalResult rearrange(Operation *op, PatternRewriter &rewriter) {
  Operation *previous = op->getOperand(0).getDefiningOp();
  if (previous->getName() != op->getName())
    return dosk::failure();
  rewriter.replaceOp(
      op, rewriter.create(op->getLoc(), op->getName(), previous->getOperands(), op->getResultTypes()));
  return dosk::success();
}

/// Returns the text of a chain. Each of its operations also has a user outside of the chain.
std::string makeChain(const std::string &link, int64_t length) {
  std::string text = "%0 = \"chain.start\"() {mark} : () -> i32\n";
  for (int64_t i = 1; i <= length; ++i) {
    std::string number = std::to_string(i);
    text += "%" + number + " = \"chain." + link + "\"(%" + std::to_string(i - 1) +
            ") : (i32) -> i32\n\"chain.use\"(%" + number + ") : (i32) -> ()\n";
  }
  return text;
}

void rewriteChain(benchmark::State &state, const std::string &link, bool isTopDown) {
  std::string text = makeChain(link, state.range(0));
  for (auto _ : state) {
    state.PauseTiming();
    PYXOContext context;
    context.getOrLoadDialect<ChainDialect>();
    OwnedOperation module = parseSourceText(&context, "input", std::string(text));
    RewritePatternSet patterns(&context);
    patterns.add("chain.change", change).add("chain.replace", replace).add("chain.rearrange", rearrange);
    FrozenRewritePatternSet frozen(std::move(patterns));
    GreedyRewriteConfig config;
    config.useTopDownTraversal = isTopDown;
    state.ResumeTiming();
    if (failed(applyPatternsGreedily(module.get(), frozen, config)))
      state.SkipWithError("reached a limit");
    state.PauseTiming();
    module.reset();
    state.ResumeTiming();
  }
  state.SetItemsProcessed(static_cast<int64_t>(state.iterations()) * state.range(0));
}

[[maybe_unused]] const bool areRegistered = [] {
  for (const char *link : {"fold_in_place", "fold_to_operand", "change", "replace", "rearrange"})
    for (bool isTopDown : {false, true})
      benchmark::RegisterBenchmark(
          (std::string("chains/") + link + (isTopDown ? "/top-down" : "/bottom-up")).c_str(),
          [=](benchmark::State &state) { rewriteChain(state, link, isTopDown); })
          ->Arg(10'000)
          ->Arg(20'000)
          ->Arg(40'000)
          ->Unit(benchmark::kMillisecond);
  return true;
}();

}  // namespace
