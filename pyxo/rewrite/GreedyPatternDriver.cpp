#include "pyxo/rewrite/GreedyPatternDriver.h"

#include <unordered_map>
#include <unordered_set>

#include "pyxo/rewrite/DeadOperations.h"
#include "pyxo/rewrite/ForwardingListener.h"
#include "pyxo/rewrite/OperationFolder.h"
#include "pyxo/rewrite/Worklist.h"

namespace pyxo {

using dosk::ArrayRef;
using dosk::LogicalResult;

namespace {

/// An operation that so many rewrites in a row have made or changed, each from the last one's product, is left
/// alone for the rest of the round.
constexpr unsigned maxRewriteChain = 10000;

/// Takes operations from a worklist, removes, folds or rewrites them and puts back what deserves another look. It
/// hears of every change through its own listener and passes it on to the configured one.
class GreedyDriver : public ForwardingListener {
public:
  GreedyDriver(PYXOContext *context, const FrozenRewritePatternSet &patterns, const GreedyRewriteConfig &config,
               Region *scope)
      : ForwardingListener(config.listener), patterns(patterns), config(config), scope(scope), rewriter(context, this),
        folder(rewriter, scope, config.enableConstantCSE) {}

  LogicalResult processRegion(Region &region, bool &changed) {
    for (int64_t round = 0; config.maxIterations == GreedyRewriteConfig::noLimit || round < config.maxIterations;
         ++round) {
      worklist.clear();
      region.walk([&](Operation *op) { worklist.push(op); });
      if (config.useTopDownTraversal)
        worklist.reverse();
      chainLengths.clear();
      if (!processWorklist())
        return dosk::success(!wasCutOff);
      changed = true;
      if (isRewriteLimitReached())
        return dosk::failure();
    }
    return dosk::failure();
  }

  LogicalResult processList(ArrayRef<Operation *> ops, bool &changed, bool &allErased) {
    for (Operation *op : ops) {
      listed.insert(op);
      known.insert(op);
      worklist.push(op);
    }
    changed = processWorklist();
    allErased = !ops.empty() && listed.empty();
    return dosk::success(!wasCutOff && !isRewriteLimitReached());
  }

  // What the driver hears.

  void notifyOperationInserted(Operation *op, OpBuilder::InsertPoint previous) override {
    ForwardingListener::notifyOperationInserted(op, previous);
    if (config.strictness == GreedyRewriteStrictness::ExistingAndNewOps && !previous.isSet())
      op->walk([&](Operation *nested) { known.insert(nested); });
    op->walk([&](Operation *nested) { add(nested); });
    continueChain(op);
  }
  void notifyBlockErased(Block *block) override {
    ForwardingListener::notifyBlockErased(block);
    for (Operation &op : *block)
      forgetAll(&op);
  }
  void notifyOperationModified(Operation *op) override {
    ForwardingListener::notifyOperationModified(op);
    add(op);
    continueChain(op);
  }
  void notifyOperationErased(Operation *op) override {
    ForwardingListener::notifyOperationErased(op);
    // Whoever made its operands may be dead now.
    for (Value operand : op->getOperands())
      if (Operation *producer = operand ? operand.getDefiningOp() : nullptr)
        add(producer);
    forgetAll(op);
  }

private:
  bool isRewriteLimitReached() const {
    return config.maxNumRewrites != GreedyRewriteConfig::noLimit && rewrites >= config.maxNumRewrites;
  }

  /// Whether anything changed.
  bool processWorklist() {
    bool changed = false;
    while (!worklist.empty() && !isRewriteLimitReached()) {
      Operation *op = worklist.pop();
      changed |= visit(op);
    }
    return changed;
  }

  bool visit(Operation *op) {
    currentChain = 0;
    if (!chainLengths.empty()) {
      auto chain = chainLengths.find(op);
      if (chain != chainLengths.end()) {
        currentChain = chain->second;
        chainLengths.erase(chain);
      }
    }
    if (currentChain >= maxRewriteChain) {
      wasCutOff = true;
      return false;
    }
    if (isOpTriviallyDead(op)) {
      rewriter.eraseOp(op);
      return true;
    }
    if (config.enableFolding && fold(op))
      return true;
    return applyPatterns(op);
  }

  bool fold(Operation *op) {
    if (op->getName().getFacts().isConstantLike)
      return folder.visitConstant(op);
    dosk::SmallVector<Value, 4> replacements;
    rewriter.setInsertionPoint(op);
    switch (folder.fold(op, replacements)) {
    case FoldOutcome::Unchanged: return false;
    case FoldOutcome::ChangedInPlace:
      rewriter.finalizeOpModification(op);
      return true;
    case FoldOutcome::Replaced:
      rewriter.replaceOp(op, ValueRange(replacements));
      return true;
    }
    return false;
  }

  bool applyPatterns(Operation *op) {
    for (const RewritePattern *pattern : patterns.getPatternsFor(op->getName())) {
      rewriter.setInsertionPoint(op);
      inPattern = true;
      notifyPatternBegin(*pattern, op);
      LogicalResult status = pattern->matchAndRewrite(op, rewriter);
      notifyPatternEnd(*pattern, status);
      inPattern = false;
      if (succeeded(status)) {
        ++rewrites;
        return true;
      }
    }
    return false;
  }

  /// Puts an operation on the list if the strictness lets the driver take it up.
  void add(Operation *op) {
    if (config.strictness != GreedyRewriteStrictness::AnyOp && !known.count(op))
      return;
    if (scope && !(op->getParentRegion() && scope->isAncestor(op->getParentRegion())))
      return;
    worklist.push(op);
  }
  /// Remembers that the operation is the product of a rewrite, and of how many before that one.
  void continueChain(Operation *op) {
    if (inPattern)
      chainLengths[op] = currentChain + 1;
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
  std::unordered_map<Operation *, unsigned> chainLengths;
  unsigned currentChain = 0;
  int64_t rewrites = 0;
  bool inPattern = false;
  bool wasCutOff = false;
};

/// Lets a sweep know which of the operations it has listed are gone.
class SweepListener : public ForwardingListener {
public:
  using ForwardingListener::ForwardingListener;

  std::unordered_set<Operation *> waiting;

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
    op->walk([&](Operation *nested) { waiting.erase(nested); });
  }
};

}  // namespace

LogicalResult applyPatternsGreedily(Region &region, const FrozenRewritePatternSet &patterns, GreedyRewriteConfig config,
                                    bool *changed) {
  bool changedHere = false;
  GreedyDriver driver(region.getContext(), patterns, config, config.scope ? config.scope : &region);
  LogicalResult result = driver.processRegion(region, changedHere);
  if (changed)
    *changed = changedHere;
  return result;
}

LogicalResult applyPatternsGreedily(Operation *op, const FrozenRewritePatternSet &patterns, GreedyRewriteConfig config,
                                    bool *changed) {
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

void walkAndApplyPatterns(Operation *op, const FrozenRewritePatternSet &patterns, RewriterBase::Listener *listener) {
  SweepListener sweep(listener);
  PatternRewriter rewriter(op->getContext(), &sweep);
  std::vector<Operation *> order;
  for (Region &region : op->getRegions())
    region.walk([&](Operation *nested) { order.push_back(nested); });
  sweep.waiting.insert(order.begin(), order.end());

  for (Operation *current : order) {
    if (!sweep.waiting.erase(current))
      continue;
    for (const RewritePattern *pattern : patterns.getPatternsFor(current->getName())) {
      rewriter.setInsertionPoint(current);
      sweep.notifyPatternBegin(*pattern, current);
      LogicalResult status = pattern->matchAndRewrite(current, rewriter);
      sweep.notifyPatternEnd(*pattern, status);
      if (succeeded(status))
        break;
    }
  }
}

}  // namespace pyxo
