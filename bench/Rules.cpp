// Measures the greedy pattern driver with rules of different kinds, top-down and bottom-up, on programs of
// three lengths. The time for an operation should stay the same as programs grow. To measure another rule,
// add it to the table `rules`.

#include <benchmark/benchmark.h>

#include <algorithm>

#include "pyxo/interfaces/MemoryEffectOpInterface.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "pyxo/text/Parser.h"

using namespace pyxo;
using dosk::failure;
using dosk::LogicalResult;
using dosk::StringRef;
using dosk::success;

namespace {

using Operations = dosk::SmallVector<Operation *, 4>;

// Expects each operand to be the result of an operation, as in the programs built below. A block
// argument would give null here, and the callers use the pointers without a check. A producer that
// is used twice is listed twice.
Operations getProducers(Operation *op) {
  Operations producers;
  for (Value operand : op->getOperands())
    producers.push_back(operand.getDefiningOp());
  return producers;
}

bool isAnyInBlock(const Operations &ops, Block *block) {
  return std::ranges::any_of(ops, [&](Operation *op) { return op->getBlock() == block; });
}

// Some rules give each operation a number, which is stored in an attribute.

int64_t getNumber(Operation *op) {
  auto number = op->getAttrOfType<IntegerAttr>("number");
  return number ? number.getInt() : 0;
}

int64_t getLargestNumber(const Operations &ops) {
  int64_t largest = 0;
  for (Operation *op : ops)
    largest = std::max(largest, getNumber(op));
  return largest;
}

/// Fails if the operation already has this number.
LogicalResult setNumber(Operation *op, int64_t number, PatternRewriter &rewriter) {
  // Failure tells the driver that nothing changed. If the rule succeeded here, it would apply
  // again and again without end.
  if (number == getNumber(op))
    return failure();
  rewriter.modifyOpInPlace(op, [&] { op->setAttr("number", rewriter.getI64IntegerAttr(number)); });
  return success();
}

/// Sets the number to the length of the longest path that leads to the operation.
LogicalResult countFromStart(Operation *op, PatternRewriter &rewriter) {
  // In a chain of three the numbers become 1, 2 and max(2, 1) + 1 = 3. An operation visited before
  // its producers first gets a number that is too low, and needs another visit once theirs have
  // changed.
  return setNumber(op, getLargestNumber(getProducers(op)) + 1, rewriter);
}

/// Has no effects, so the driver erases it when nothing uses its result.
struct AddOp : Op<AddOp, MemoryEffectOpInterface::Trait> {
  using Op::Op;
  static StringRef getOperationName() { return "rule.add"; }
  void getEffects(dosk::SmallVectorImpl<MemoryEffects::EffectInstance> &) {}
};

struct FoldInPlaceOp : Op<FoldInPlaceOp> {
  using Op::Op;
  static StringRef getOperationName() { return "rule.fold_in_place"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) {
    PatternRewriter rewriter(op->getContext());
    // Returning its own result says that the operation was changed in place. When the number is
    // already right, the null value says that there is nothing to fold, which ends the folding.
    return succeeded(countFromStart(op, rewriter)) ? op->getResult(0) : Value();
  }
};

struct FoldToOperandOp : Op<FoldToOperandOp> {
  using Op::Op;
  static StringRef getOperationName() { return "rule.fold_to_operand"; }
  OpFoldResult fold(dosk::ArrayRef<Attribute>) { return op->getOperand(0); }
};

/// Other operations of this dialect need no class.
struct RuleDialect : Dialect {
  explicit RuleDialect(PYXOContext *context) : Dialect("rule", context, TypeID::get<RuleDialect>()) {
    addOperations<AddOp, FoldInPlaceOp, FoldToOperandOp>();
    allowUnregisteredOperations();
  }
  static StringRef getDialectNamespace() { return "rule"; }
};

/// Makes an operation with one result.
Value make(OpBuilder &builder, StringRef name, ValueRange operands = {}) {
  return builder.create(builder.getUnknownLoc(), name, operands, builder.getI64Type())->getResult(0);
}

/// Makes a chain of operations. Each uses the results of the two before it.
void makeChain(OpBuilder &builder, StringRef name, int64_t length) {
  // The first has no operands, and the second uses the first twice. A length below 1 still makes
  // one operation.
  Value last = make(builder, name), previous = last;
  for (int64_t i = 1; i < length; ++i)
    previous = std::exchange(last, make(builder, name, {last, previous}));
}

/// Makes an operation with a region. The builder continues inside this region.
void enterRegion(OpBuilder &builder, StringRef name) {
  OperationState state(builder.getUnknownLoc(), OperationName(name, builder.getContext()));
  state.addRegion();
  builder.createBlock(&builder.create(state)->getRegion(0));
}

/// (a + b) + c -> a + (b + c)
LogicalResult moveParentheses(Operation *op, PatternRewriter &rewriter) {
  Operation *left = op->getOperand(0).getDefiningOp();
  // Ends the rewriting: once no left operand is a sum, nothing matches. ((a + b) + c) + d ends as
  // a + (b + (c + d)).
  if (left->getName() != op->getName())
    return failure();
  // The old left sum is not erased here, as other operations may use it. If none does, the driver
  // removes it because an add has no effects.
  Value right = make(rewriter, "rule.add", {left->getOperand(1), op->getOperand(1)});
  rewriter.replaceOp(op, make(rewriter, "rule.add", {left->getOperand(0), right}));
  return success();
}

// One row of the table. `measure` calls `build` on an empty module in each iteration, then lets
// the driver apply `rewrite`. Both are plain function pointers, so the lambdas in the table cannot
// capture anything.
struct Rule {
  const char *name;
  /// The name of the operations that the rule rewrites.
  const char *root;
  /// Makes a program with about `length` operations of this name.
  void (*build)(OpBuilder &builder, StringRef root, int64_t length);
  /// Rewrites one of these operations. Null if they fold.
  LogicalResult (*rewrite)(Operation *op, PatternRewriter &rewriter) = nullptr;
};

const Rule rules[] = {
    {"sum", "rule.add",
     [](OpBuilder &builder, StringRef root, int64_t length) {
       Value sum = make(builder, "rule.term");
       for (int64_t i = 0; i < length; ++i)
         sum = make(builder, root, {sum, make(builder, "rule.term")});
       make(builder, "rule.use", sum);
     },
     moveParentheses},
    {"sums of ten terms with shared parts", "rule.add",
     [](OpBuilder &builder, StringRef root, int64_t length) {
       Value sum;
       for (int64_t i = 0; i < length; ++i) {
         Value term = make(builder, "rule.term");
         // Each tenth term starts a new sum, so ten rounds make nine adds: 10000 rounds give 9000.
         sum = i % 10 == 0 ? term : make(builder, root, {sum, term});
         make(builder, "rule.use", sum);
       }
     },
     moveParentheses},
    {"count from the start", "rule.step", makeChain, countFromStart},
    {"count from the end", "rule.step", makeChain,
     [](Operation *op, PatternRewriter &rewriter) {
       return setNumber(op, getLargestNumber(op->getUsers()) + 1, rewriter);
     }},
    {"spread from the middle", "rule.step",
     [](OpBuilder &builder, StringRef root, int64_t length) {
       makeChain(builder, root, length);
       auto middle = std::next(builder.getInsertionBlock()->begin(), length / 2);
       middle->setAttr("number", builder.getI64IntegerAttr(1));
     },
     [](Operation *op, PatternRewriter &rewriter) {
       int64_t number = std::max(getLargestNumber(getProducers(op)), getLargestNumber(op->getUsers()));
       // Including its own number keeps it from falling. Until the 1 arrives from a neighbor, the
       // result is 0 and the rule fails.
       return setNumber(op, std::max(number, getNumber(op)), rewriter);
     }},
    {"many operands", "rule.step",
     [](OpBuilder &builder, StringRef root, int64_t length) {
       makeChain(builder, root, length);
       std::vector<Value> values;
       for (Operation &op : *builder.getInsertionBlock())
         values.push_back(op.getResult(0));
       // One operation that uses all the others. If each change of a producer led to a new visit,
       // 10000 operands would be read 10000 times, which is 100 million reads.
       make(builder, root, values);
     },
     countFromStart},
    {"move out of a region", "rule.step",
     [](OpBuilder &builder, StringRef root, int64_t length) {
       enterRegion(builder, "rule.scope");
       makeChain(builder, root, length);
     },
     [](Operation *op, PatternRewriter &rewriter) {
       Operation *parent = op->getParentOp();
       // Fails at the top level, where the parent is the module, and while a producer is still
       // inside, since moving first would put a use before its definition.
       if (!parent->getParentOp() || isAnyInBlock(getProducers(op), op->getBlock()))
         return failure();
       rewriter.moveOpBefore(op, parent);
       return success();
     }},
    {"move into a region", "rule.step",
     [](OpBuilder &builder, StringRef root, int64_t length) {
       makeChain(builder, root, length);
       Value last = builder.getInsertionBlock()->back().getResult(0);
       enterRegion(builder, "rule.scope");
       make(builder, "rule.use", last);
     },
     [](Operation *op, PatternRewriter &rewriter) {
       Operations users = op->getUsers();
       // Waits until every user has moved, so the chain moves from its end. After the move the
       // users share the block again, which stops the rule.
       if (isAnyInBlock(users, op->getBlock()))
         return failure();
       // Needs at least one user, which `rule.use` provides for the end of the chain. Going to the
       // front puts the operation before users that moved earlier.
       rewriter.moveOpBefore(op, &users.front()->getBlock()->front());
       return success();
     }},
    {"erase a lock before its unlock", "rule.lock",
     [](OpBuilder &builder, StringRef root, int64_t length) {
       // All locks come before all unlocks, so only the innermost pair touches. Erasing it brings
       // the next pair together.
       for (int64_t i = 0; i < 2 * length; ++i)
         make(builder, i < length ? root : "rule.unlock");
     },
     [](Operation *op, PatternRewriter &rewriter) {
       // Not null here: locks and unlocks vanish in pairs, so an unlock still follows somewhere.
       Operation *next = op->getNextNode();
       if (next->getName().getStringRef() != "rule.unlock")
         return failure();
       rewriter.eraseOp(next);
       rewriter.eraseOp(op);
       return success();
     }},
    {"erase nested empty regions", "rule.scope",
     [](OpBuilder &builder, StringRef root, int64_t length) {
       Block *outermost = builder.getInsertionBlock();
       for (int64_t i = 0; i < length; ++i) {
         // Starts again at the outside after 50 levels, so 10000 regions make 200 nests, and the
         // depth does not grow with the length.
         if (i % 50 == 0)
           builder.setInsertionPointToEnd(outermost);
         enterRegion(builder, root);
       }
     },
     [](Operation *op, PatternRewriter &rewriter) {
       if (!op->getRegion(0).front().empty())
         return failure();
       rewriter.eraseOp(op);
       return success();
     }},
    {"fold in place", "rule.fold_in_place", makeChain},
    {"fold to an operand", "rule.fold_to_operand", makeChain},
};

void measure(benchmark::State &state, const Rule &rule, bool isTopDown) {
  PYXOContext context;
  context.getOrLoadDialect<RuleDialect>();
  RewritePatternSet patterns(&context);
  if (rule.rewrite)
    patterns.add(rule.root, rule.rewrite);
  FrozenRewritePatternSet frozen(std::move(patterns));
  GreedyRewriteConfig config{.useTopDownTraversal = isTopDown};
  OpBuilder builder(&context);
  OwnedOperation module;
  for (auto _ : state) {
    state.PauseTiming();
    // A new program for each iteration, since the driver uses up the old one. That one is freed by
    // this assignment, while the clock is paused.
    module = parseSourceText(&context, "input", "");
    builder.setInsertionPointToEnd(&module->getRegion(0).front());
    rule.build(builder, rule.root, state.range(0));
    state.ResumeTiming();
    if (failed(applyPatternsGreedily(module.get(), frozen, config)))
      return state.SkipWithError("the driver stopped at a limit");
  }
  using benchmark::Counter;
  // The inverted rate is the time for one operation: 5 ms for 10000 operations gives 500 ns.
  state.counters["per_operation"] =
      Counter(static_cast<double>(state.range(0)), Counter::kIsIterationInvariantRate | Counter::kInvert);
}

// Runs while static objects are initialized, so that the benchmarks are registered before they are
// run. It has to stand after `rules`, which it reads. Each rule gives six benchmarks: two
// directions times three lengths.
[[maybe_unused]] const bool areRegistered = [] {
  for (const Rule &rule : rules)
    for (bool isTopDown : {false, true}) {
      std::string name = std::string("rules/") + rule.name + (isTopDown ? "/top-down" : "/bottom-up");
      benchmark::RegisterBenchmark(name.c_str(), measure, rule, isTopDown)
          ->ArgsProduct({{10'000, 20'000, 40'000}})
          ->Unit(benchmark::kMillisecond);
    }
  return true;
}();

}  // namespace
