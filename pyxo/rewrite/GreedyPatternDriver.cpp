#include "pyxo/rewrite/GreedyPatternDriver.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "pyxo/ir/Nesting.h"
#include "pyxo/rewrite/DeadOperations.h"
#include "pyxo/rewrite/ForwardingListener.h"
#include "pyxo/rewrite/OperationFolder.h"
#include "pyxo/rewrite/Worklist.h"

namespace pyxo {

using dosk::ArrayRef;
using dosk::LogicalResult;

namespace {

/// The limit for the rewrites of an operation in one round, including the rewrites that led to its creation.
/// It stops patterns that match their own products, but allows long chains.
constexpr uint32_t maxGenerations = 10000;
/// If so many operations reach a limit, the driver gives up: patterns might create such operations forever.
constexpr unsigned maxCutOffs = 100;
/// The verifier refuses deeper programs, so the driver ignores operations that are nested deeper.
constexpr unsigned maxDepth = detail::deepestNesting;
/// Operations with more operands and uses are visited later, and so less often; see bench/Chains.cpp.
constexpr unsigned manyNeighbours = 4;

bool hasManyNeighbours(Operation *op) {
  size_t count = op->getNumOperands();
  for (OpResult result : op->getResults())
    for ([[maybe_unused]] OpOperand &use : result.getUses())
      if (++count > manyNeighbours)
        return true;
  return count > manyNeighbours;
}

bool isConstantLike(Operation *op) { return op->getName().getFacts().isConstantLike; }

/// Tries the patterns for an operation until one of them succeeds.
bool applyPatterns(ArrayRef<const RewritePattern *> patterns, Operation *op, PatternRewriter &rewriter,
                   RewriterBase::Listener &listener) {
  for (const RewritePattern *pattern : patterns) {
    rewriter.setInsertionPoint(op);
    listener.notifyPatternBegin(*pattern, op);
    LogicalResult status = pattern->matchAndRewrite(op, rewriter);
    listener.notifyPatternEnd(*pattern, status);
    if (succeeded(status))
      return true;
  }
  return false;
}

/// Visits the operations on a worklist until none is left, and removes, folds or rewrites each. The driver
/// is notified of every change, puts the operations that the change affects on the worklist, and passes the
/// notification on to the configured listener.
class GreedyDriver : public ForwardingListener {
public:
  /// Each rewrite decreases `config.maxNumRewrites`.
  GreedyDriver(PYXOContext *context, const FrozenRewritePatternSet &patterns, GreedyRewriteConfig &config,
               Region *scope)
      : ForwardingListener(config.listener),
        patterns(patterns),
        config(config),
        scope(scope),
        rewriter(context, this),
        folder(rewriter, scope, config.enableConstantCSE) {}

  /// Adds an operation to start from. Unless the driver goes top-down, it begins with the last one added.
  void start(Operation *op) {
    if (!isInReach(op))
      return;
    worklist.push(op);
    if (config.enableFolding && isConstantLike(op))
      constants.push_back(op);
  }

  /// Always visits the operation next that was put on the worklist last, unless it waits for its producers.
  /// When the worklist is empty, the users of an operation in `modified` are put on it. When both lists are
  /// empty, an operation in `waiting` is visited. Fails if a limit was reached before the end.
  LogicalResult run() {
    if (config.useTopDownTraversal)
      worklist.reverse();
    // Merges equal constants in the order of the program, so that each use is changed only once.
    for (Operation *constant : constants)
      if (worklist.contains(constant) && !constant->use_empty())
        folder.mergeConstant(constant);

    while (cutOffs < maxCutOffs) {
      if (Operation *op = worklist.pop())
        waitsForProducers(op) ? waiting.push(op) : visit(op);
      else if (Operation *changed = modified.pop())
        addUsers(changed);
      else if (Operation *last = waiting.pop())
        visit(last);
      else
        return dosk::success();
    }
    return dosk::failure();
  }

  /// The operations of the caller's list that still exist. With `ExistingOps`, the driver ignores all others.
  std::unordered_set<Operation *> listed;
  /// The number of operations that were not rewritten because of a limit.
  unsigned cutOffs = 0;
  bool hasChanged = false;

  // Notifications.

  void notifyOperationInserted(Operation *op, OpBuilder::InsertPoint previous) override {
    ForwardingListener::notifyOperationInserted(op, previous);
    addInserted(op, !previous.isSet());
  }
  /// Within a region, only the operations next to the moved ones get another visit. Otherwise, merging many
  /// blocks would take quadratic time.
  void notifyOperationsMoved(Operation *first, Operation *last, Block *previous) override {
    ForwardingListener::notifyOperationsMoved(first, last, previous);
    hasChanged = true;
    if (first->getParentRegion() != previous->getParent()) {
      for (Operation *op = first; op != last->getNextNode(); op = op->getNextNode())
        addInserted(op, false);
      return;
    }
    for (Operation *op : {last->getNextNode(), last, first, first->getPrevNode(), previous->getTerminator()})
      if (op)
        add(op);
  }
  void notifyBlockInserted(Block *block, Region *previous, Block *previousNext) override {
    ForwardingListener::notifyBlockInserted(block, previous, previousNext);
    hasChanged = true;
    for (Operation &op : *block)
      addInserted(&op, !previous);
  }
  void notifyBlockErased(Block *block) override {
    ForwardingListener::notifyBlockErased(block);
    hasChanged = true;
    for (Operation &op : *block)
      addProducers(&op);
    for (Operation &op : *block)
      forget(&op);
  }
  void notifyOperationModified(Operation *op) override {
    ForwardingListener::notifyOperationModified(op);
    hasChanged = true;
    folder.forget(op);
    if (hasManyNeighbours(op))
      modified.push(op);
    else
      addUsers(op);
    add(op);
  }
  void notifyOperationErased(Operation *op) override {
    ForwardingListener::notifyOperationErased(op);
    hasChanged = true;
    addProducers(op);
    forget(op);
  }

private:
  /// Whether to visit the operation only after those that define its operands. This saves time:
  /// - Going bottom-up, an operation at the end of a chain could be rewritten again after each rewrite in the
  ///   chain.
  /// - An operation with many operands could be visited again after each change of an operand.
  /// - An operation with many uses could be replaced by its operand, and this operand be replaced later. All
  ///   these uses would then change twice.
  bool waitsForProducers(Operation *op) {
    if (op->getNumOperands() == 0)
      return false;
    auto isToBeVisited = [&](Value operand) {
      Operation *producer = operand ? operand.getDefiningOp() : nullptr;
      return producer && (worklist.contains(producer) || modified.contains(producer));
    };
    bool wasRewritten = !config.useTopDownTraversal && generations[op] != 0;
    return (wasRewritten || hasManyNeighbours(op)) && std::ranges::any_of(op->getOperands(), isToBeVisited);
  }

  void visit(Operation *op) {
    generation = generations[op] + 1;
    if (generation > maxGenerations) {
      ++cutOffs;
      (void)rewriter.notifyMatchFailure(op, "the operation was rewritten too often");
    } else if (isOpTriviallyDead(op)) {
      rewriter.eraseOp(op);
    } else if (!config.enableFolding || !fold(op)) {
      rewrite(op);
    }
  }

  /// Returns whether the operation was changed or erased.
  bool fold(Operation *op) {
    if (isConstantLike(op))
      return folder.mergeConstant(op);
    dosk::SmallVector<Value, 4> replacements;
    FoldOutcome outcome = folder.fold(op, replacements);
    if (outcome == FoldOutcome::ChangedInPlace) {
      generations[op] = generation;
      rewriter.finalizeOpModification(op);
    } else if (outcome == FoldOutcome::Replaced) {
      rewriter.replaceOp(op, ValueRange(replacements));
    }
    return outcome != FoldOutcome::Unchanged;
  }

  void rewrite(Operation *op) {
    ArrayRef<const RewritePattern *> candidates = patterns.getPatternsFor(op->getName());
    if (candidates.empty())
      return;
    if (config.maxNumRewrites == 0) {
      cutOffs = maxCutOffs;  // Ends the run.
      return;
    }
    // Set before a pattern runs, because the pattern may erase the operation.
    generations[op] = generation;
    Location location = op->getLoc();
    bool hadChanged = std::exchange(hasChanged, false);
    bool isRewritten = applyPatterns(candidates, op, rewriter, *this);
    if (isRewritten && !hasChanged)
      (void)rewriter.notifyMatchFailure(location, "a pattern succeeded, but didn't report any change");
    hasChanged |= hadChanged || isRewritten;
    if (isRewritten)
      --config.maxNumRewrites;
    else
      generations[op] = generation - 1;
  }

  /// Whether the operation is in the driver's scope, and not nested too deep.
  bool isInReach(Operation *op) {
    unsigned depth = 0;
    for (Region *region = op->getParentRegion(); region; ++depth) {
      if (region == scope)
        return true;
      if (depth == maxDepth) {
        ++cutOffs;
        return false;
      }
      Operation *parent = region->getParentOp();
      // The region doesn't belong to an operation yet. The driver is notified when a pattern creates one.
      if (!parent)
        return false;
      region = parent->getParentRegion();
    }
    return !scope;
  }
  bool isAllowed(Operation *op) {
    return config.strictness == GreedyRewriteStrictness::AnyOp || listed.count(op) ||
           (config.strictness == GreedyRewriteStrictness::ExistingAndNewOps && generations[op] != 0);
  }
  /// Puts an operation on the worklist, or takes it off when it has left the scope.
  void add(Operation *op) {
    if (!isInReach(op))
      dequeue(op);
    else if (isAllowed(op) && !waiting.contains(op))
      worklist.push(op);
  }
  void addUsers(Operation *op) {
    for (OpResult result : op->getResults())
      for (Operation *user : result.getUsers())
        add(user);
  }
  void addInserted(Operation *op, bool isNew) {
    hasChanged = true;
    op->walk([&](Operation *nested) {
      if (isNew)
        generations[nested] = generation;
      else
        folder.forget(nested);
      add(nested);
    });
  }
  /// Adds the operations that define the operands of an erased operation, because they may be dead now. Skips
  /// constants that still have another user: nothing changes for them.
  void addProducers(Operation *op) {
    op->walk([&](Operation *nested) {
      for (Value operand : nested->getOperands()) {
        Operation *producer = operand ? operand.getDefiningOp() : nullptr;
        if (producer && (!isConstantLike(producer) || *operand.getUsers().begin() == nested))
          add(producer);
      }
    });
  }
  void dequeue(Operation *op) {
    worklist.remove(op);
    modified.remove(op);
    waiting.remove(op);
  }
  void forget(Operation *op) {
    op->walk([&](Operation *nested) {
      dequeue(nested);
      folder.forget(nested);
      generations[nested] = 0;
      listed.erase(nested);
    });
  }

  const FrozenRewritePatternSet &patterns;
  GreedyRewriteConfig &config;
  Region *scope;
  PatternRewriter rewriter;
  OperationFolder folder;
  /// The constants among the operations that the driver starts from. Later, they may be erased.
  std::vector<Operation *> constants;
  detail::Worklist worklist;
  /// Changed operations with many neighbours. Their users are visited when the worklist is empty, because
  /// many rewrites may change the same operation.
  detail::Worklist modified;
  /// Operations that are visited last, see `waitsForProducers`.
  detail::Worklist waiting;
  /// How many rewrites led to an operation, including rewrites of the operations that it was made from.
  detail::OperationNumbers generations;
  /// The number in `generations` for the operations that the current visit creates.
  uint32_t generation = 0;
};

/// Keeps a list of the operations that `walkAndApplyPatterns` has yet to visit.
class SweepListener : public ForwardingListener {
public:
  using ForwardingListener::ForwardingListener;

  detail::Worklist worklist;

  void notifyBlockErased(Block *block) override {
    ForwardingListener::notifyBlockErased(block);
    for (Operation &op : *block)
      forgetAll(&op);
  }
  void notifyOperationErased(Operation *op) override {
    ForwardingListener::notifyOperationErased(op);
    forgetAll(op);
  }

private:
  void forgetAll(Operation *op) {
    op->walk([&](Operation *nested) { worklist.remove(nested); });
  }
};

}  // namespace

LogicalResult applyPatternsGreedily(Region &region, const FrozenRewritePatternSet &patterns,
                                    GreedyRewriteConfig config, bool *changed) {
  bool hasConverged = false, hasChanged = false, isComplete = true;
  for (int64_t round = 0; isComplete && !hasConverged && round < config.maxIterations; ++round) {
    // Each driver starts with all operations. If it changes nothing, another run would change nothing either.
    GreedyDriver driver(region.getContext(), patterns, config, config.scope ? config.scope : &region);
    region.walk([&](Operation *op) { driver.start(op); });
    isComplete = succeeded(driver.run());
    hasConverged = !driver.hasChanged && driver.cutOffs == 0;
    hasChanged |= driver.hasChanged;
  }
  if (changed)
    *changed = hasChanged;
  return dosk::success(hasConverged);
}

LogicalResult applyPatternsGreedily(Operation *op, const FrozenRewritePatternSet &patterns,
                                    GreedyRewriteConfig config, bool *changed) {
  bool converged = true, anyChanged = false;
  for (Region &region : op->getRegions()) {
    bool changedHere = false;
    converged &= succeeded(applyPatternsGreedily(region, patterns, config, &changedHere));
    anyChanged |= changedHere;
  }
  if (changed)
    *changed = anyChanged;
  return dosk::success(converged);
}

LogicalResult applyOpPatternsGreedily(ArrayRef<Operation *> ops, const FrozenRewritePatternSet &patterns,
                                      GreedyRewriteConfig config, bool *changed, bool *allErased) {
  bool changedHere = false, allErasedHere = false;
  LogicalResult result = dosk::success();
  if (!ops.empty()) {
    GreedyDriver driver(ops.front()->getContext(), patterns, config, config.scope);
    driver.listed.insert(ops.begin(), ops.end());
    for (Operation *op : ops)
      driver.start(op);
    result = dosk::success(succeeded(driver.run()) && driver.cutOffs == 0);
    changedHere = driver.hasChanged;
    allErasedHere = driver.listed.empty();
  }
  if (changed)
    *changed = changedHere;
  if (allErased)
    *allErased = allErasedHere;
  return result;
}

void walkAndApplyPatterns(Operation *op, const FrozenRewritePatternSet &patterns,
                          RewriterBase::Listener *listener) {
  SweepListener sweep(listener);
  PatternRewriter rewriter(op->getContext(), &sweep);
  for (Region &region : op->getRegions())
    region.walk([&](Operation *nested) { sweep.worklist.push(nested); });
  sweep.worklist.reverse();
  while (Operation *current = sweep.worklist.pop())
    if (op->isProperAncestor(current))
      applyPatterns(patterns.getPatternsFor(current->getName()), current, rewriter, sweep);
}

}  // namespace pyxo
