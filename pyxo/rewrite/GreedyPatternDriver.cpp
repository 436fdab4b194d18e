#include "pyxo/rewrite/GreedyPatternDriver.h"

#include <algorithm>
#include <unordered_set>

#include "pyxo/ir/Nesting.h"
#include "pyxo/rewrite/DeadOperations.h"
#include "pyxo/rewrite/ForwardingListener.h"
#include "pyxo/rewrite/OperationFolder.h"
#include "pyxo/rewrite/Worklist.h"

namespace pyxo {

using dosk::ArrayRef;
using dosk::LogicalResult;

namespace {

/// An operation that so many rewrites in a row have made or changed, each from the last one's product, is
/// left alone for the rest of the round.
constexpr unsigned maxRewriteChain = 10000;
/// After so many of these the driver gives up: a pattern that makes several operations for it to match would
/// never let it run out of work.
constexpr unsigned maxCutOffs = 100;
/// What rewrites nest deeper than this is left alone too: the verifier refuses such a program.
constexpr unsigned maxDepth = detail::deepestNesting;
/// An operation with more operands than this is looked at last: each of them may wake it.
constexpr unsigned manyOperands = 100;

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

/// Takes operations from a worklist, removes, folds or rewrites them and puts back what deserves another
/// look. It hears of every change through its own listener and passes it on to the configured one.
class GreedyDriver : public ForwardingListener {
public:
  GreedyDriver(PYXOContext *context, const FrozenRewritePatternSet &patterns,
               const GreedyRewriteConfig &config, Region *scope)
      : ForwardingListener(config.listener),
        patterns(patterns),
        config(config),
        scope(scope),
        rewriter(context, this),
        folder(rewriter, scope, config.enableConstantCSE) {}

  LogicalResult processRegion(Region &region, bool &changed) {
    for (int64_t round = 0; round < config.maxIterations; ++round) {
      chainLengths.clear();
      std::vector<Operation *> operations;
      if (Region *inScope = getPartInScope(region))
        inScope->walk([&](Operation *op) { operations.push_back(op); });
      if (config.useTopDownTraversal)
        std::reverse(operations.begin(), operations.end());
      worklist.start(std::move(operations));
      bool isComplete = processWorklist();
      changed |= hasChanged;
      if (!isComplete)
        return dosk::failure();
      if (!hasChanged)
        return dosk::success();
    }
    return dosk::failure();
  }

  LogicalResult processList(ArrayRef<Operation *> ops, bool &changed, bool &allErased) {
    for (Operation *op : ops) {
      listed.insert(op);
      known.insert(op);
      if (!scope || scope->findAncestorOpInRegion(*op))
        worklist.push(op);
    }
    bool isComplete = processWorklist();
    changed = hasChanged;
    allErased = !ops.empty() && listed.empty();
    return dosk::success(isComplete && cutOffs == 0);
  }

  // What the driver hears.

  void notifyOperationInserted(Operation *op, OpBuilder::InsertPoint previous) override {
    ForwardingListener::notifyOperationInserted(op, previous);
    addInserted(op, !previous.isSet());
  }
  /// Within a region, only the seams get another look: merging one block after the other would take time with
  /// the square of their number.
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
      forgetAll(&op);
  }
  void notifyOperationModified(Operation *op) override {
    ForwardingListener::notifyOperationModified(op);
    hasChanged = true;
    folder.forget(op);
    add(op);
  }
  void notifyOperationErased(Operation *op) override {
    ForwardingListener::notifyOperationErased(op);
    hasChanged = true;
    addProducers(op);
    forgetAll(op);
  }

private:
  /// Whether it came to the end of the list.
  bool processWorklist() {
    hasChanged = false;
    while (Operation *op = cutOffs < maxCutOffs ? worklist.pop() : nullptr)
      visit(op);
    return cutOffs < maxCutOffs;
  }

  void visit(Operation *op) {
    const unsigned *chain = chainLengths.find(op);
    currentChain = chain ? *chain : 0;
    if (currentChain >= maxRewriteChain) {
      ++cutOffs;
      return;
    }
    if (isOpTriviallyDead(op))
      rewriter.eraseOp(op);
    else if (!config.enableFolding || !fold(op))
      rewrite(op);
  }

  /// Whether the visit is over.
  bool fold(Operation *op) {
    if (op->getName().getFacts().isConstantLike) {
      Operation *superseded = nullptr;
      bool isGone = folder.visitConstant(op, superseded);
      // Its uses move once, when it is known which constant stays.
      if (superseded && isAllowed(superseded))
        worklist.pushLate(superseded);
      return isGone;
    }
    // It waits for the operations whose results would take the place of its own: from the end of a chain of
    // folds, each would hand on the uses of all behind it.
    auto isPutOff = [&](Value value) {
      Operation *maker = value.getDefiningOp();
      return maker && worklist.pushBehind(op, maker);
    };
    dosk::SmallVector<Value, 4> replacements;
    switch (folder.fold(op, replacements, isPutOff)) {
    case FoldOutcome::Unchanged:
      return false;
    case FoldOutcome::ChangedInPlace:
      // It may do so again and again, as a pattern may.
      ++currentChain;
      rewriter.finalizeOpModification(op);
      return true;
    case FoldOutcome::PutOff:
      return true;
    case FoldOutcome::Replaced:
      rewriter.replaceOp(op, ValueRange(replacements));
      return true;
    }
    return false;
  }

  void rewrite(Operation *op) {
    ArrayRef<const RewritePattern *> candidates = patterns.getPatternsFor(op->getName());
    if (!candidates.empty() && rewrites == config.maxNumRewrites) {
      cutOffs = maxCutOffs;
      return;
    }
    // From here on, what the visit makes or changes is the product of a rewrite.
    ++currentChain;
    if (!applyPatterns(candidates, op, rewriter, *this))
      return;
    hasChanged = true;
    ++rewrites;
  }

  /// What the region and the scope have in common; null when that is nothing.
  Region *getPartInScope(Region &region) const {
    if (!scope || scope->isAncestor(&region))
      return &region;
    return region.isAncestor(scope) ? scope : nullptr;
  }
  /// Whether the operation lies in the driver's scope, and not too deep.
  bool isInReach(Operation *op) {
    unsigned depth = 0;
    for (Region *region = op->getParentRegion(); region; ++depth) {
      if (region == scope)
        return true;
      if (depth == maxDepth) {
        ++cutOffs;
        return false;
      }
      Operation *holder = region->getParentOp();
      // The operation that it is for may never be made. If it is, the driver hears of it.
      if (!holder)
        return false;
      region = holder->getParentRegion();
    }
    return !scope;
  }
  /// Whether the strictness lets the driver take it up.
  bool isAllowed(Operation *op) const {
    return config.strictness == GreedyRewriteStrictness::AnyOp || known.count(op);
  }
  /// Puts an operation on the list, or takes it off when it has left the scope. One that waits already is not
  /// held to be the product of this visit: it would have had its turn anyway.
  void add(Operation *op) {
    if (!isAllowed(op))
      return;
    if (!isInReach(op))
      return worklist.remove(op);
    bool isNew = op->getNumOperands() > manyOperands ? worklist.pushLate(op) : worklist.push(op);
    if (!isNew || currentChain == 0)
      return;
    unsigned *chain = chainLengths.insert(op, 0).first;
    *chain = std::max(*chain, currentChain);
  }
  void addInserted(Operation *op, bool isNew) {
    hasChanged = true;
    op->walk([&](Operation *nested) {
      if (!isNew)
        folder.forget(nested);
      else if (config.strictness == GreedyRewriteStrictness::ExistingAndNewOps)
        known.insert(nested);
      add(nested);
    });
  }
  /// Whoever made the operands of something that goes may be dead now.
  void addProducers(Operation *op) {
    op->walk([&](Operation *nested) {
      for (Value operand : nested->getOperands())
        if (Operation *producer = operand ? operand.getDefiningOp() : nullptr)
          add(producer);
    });
  }
  void forgetAll(Operation *op) {
    op->walk([&](Operation *nested) {
      worklist.remove(nested);
      folder.forget(nested);
      chainLengths.erase(nested);
      known.erase(nested);
      listed.erase(nested);
    });
  }

  const FrozenRewritePatternSet &patterns;
  const GreedyRewriteConfig &config;
  Region *scope;
  PatternRewriter rewriter;
  OperationFolder folder;
  detail::Worklist worklist;
  /// The operations that a strict driver may take up, and those of the caller's list that still exist.
  std::unordered_set<Operation *> known;
  std::unordered_set<Operation *> listed;
  /// How many rewrites in a row led to an operation; none for those that are not here.
  detail::PointerMap<unsigned> chainLengths;
  /// The same for what the current visit makes or changes.
  unsigned currentChain = 0;
  unsigned cutOffs = 0;
  int64_t rewrites = 0;
  /// Whether anything happened since the list was last filled.
  bool hasChanged = false;
};

/// Keeps a list of the operations that a sweep has yet to visit.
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
  bool changedHere = false;
  GreedyDriver driver(region.getContext(), patterns, config, config.scope ? config.scope : &region);
  LogicalResult result = driver.processRegion(region, changedHere);
  if (changed)
    *changed = changedHere;
  return result;
}

LogicalResult applyPatternsGreedily(Operation *op, const FrozenRewritePatternSet &patterns,
                                    GreedyRewriteConfig config, bool *changed) {
  bool converged = true;
  bool anyChanged = false;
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
  bool changedHere = false;
  bool allErasedHere = false;
  LogicalResult result = dosk::success();
  if (!ops.empty()) {
    GreedyDriver driver(ops.front()->getContext(), patterns, config, config.scope);
    result = driver.processList(ops, changedHere, allErasedHere);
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
  std::vector<Operation *> order;
  for (Region &region : op->getRegions())
    region.walk([&](Operation *nested) { order.push_back(nested); });
  std::reverse(order.begin(), order.end());
  sweep.worklist.start(std::move(order));
  while (Operation *current = sweep.worklist.pop())
    if (op->isProperAncestor(current))
      applyPatterns(patterns.getPatternsFor(current->getName()), current, rewriter, sweep);
}

}  // namespace pyxo
