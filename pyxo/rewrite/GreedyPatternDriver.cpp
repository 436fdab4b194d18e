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

/// How often one operation may be rewritten, including the rewrites that led to its creation. If the driver
/// starts from more operations than this, their number is the limit, because a pattern may move an operation
/// through the whole program. This limit and the next two stop patterns that never end.
constexpr uint32_t mostRewritesOfOne = 10'000;
/// The driver stops when the operations that reached their limit took this many rewrites together.
constexpr uint32_t mostVainRewrites = 1'000'000;
/// The limit for all rewrites together. `startCount` is the number of operations that the driver starts from.
constexpr int64_t getMostRewrites(int64_t startCount) {
  return std::min(1'000 * std::max<int64_t>(startCount, 1'000), 100'000'000 + 100 * startCount);
}
/// The verifier refuses deeper programs, so the driver ignores operations that are nested deeper.
constexpr unsigned maxDepth = detail::deepestNesting;

bool isConstantLike(Operation *op) { return op->getName().getFacts().isConstantLike; }

/// Whether an operation has more than a few operands and uses.
bool hasManyNeighbours(Operation *op) {
  constexpr size_t few = 4;
  size_t count = op->getNumOperands();
  for (OpResult result : op->getResults())
    for ([[maybe_unused]] OpOperand &use : result.getUses())
      if (++count > few)
        return true;
  return count > few;
}

/// Tries the patterns for an operation until one of them succeeds. Returns this pattern, or null.
const RewritePattern *applyPatterns(ArrayRef<const RewritePattern *> patterns, Operation *op,
                                    PatternRewriter &rewriter, RewriterBase::Listener &listener) {
  for (const RewritePattern *pattern : patterns) {
    rewriter.setInsertionPoint(op);
    listener.notifyPatternBegin(*pattern, op);
    LogicalResult status = pattern->matchAndRewrite(op, rewriter);
    // The insertion point may be in a region that the pattern has dropped.
    rewriter.clearInsertionPoint();
    listener.notifyPatternEnd(*pattern, status);
    if (succeeded(status))
      return pattern;
  }
  return nullptr;
}

/// Removes, folds or rewrites operations until nothing applies any more. The driver is notified of every
/// change, and passes the notification on to the configured listener.
///
/// The driver goes from the end of the program to its beginning (up), and then back (down), in turn.
/// There is a list for each direction. New operations, and those before a change, are added to the list for
/// the way up. Changed operations, and those after a change, are added to the list for the way down. The
/// operation that was added last is visited first. So if each change makes the next one possible, most of
/// them happen before the driver turns round.
class GreedyDriver : public ForwardingListener, public detail::DroppedRegionListener {
public:
  /// Each rewrite decreases `config.maxNumRewrites`.
  GreedyDriver(PYXOContext *context, const FrozenRewritePatternSet &patterns, GreedyRewriteConfig &config,
               Region *scope)
      : ForwardingListener(config.listener),
        patterns(patterns),
        config(config),
        scope(scope),
        rewriter(context, this),
        folder(rewriter, scope, config.enableConstantCSE) {
    if (config.useTopDownTraversal)
      std::swap(current, other);
  }

  /// Adds an operation to start from. Must be called in the order of the program or of the caller's list.
  void start(Operation *op) {
    if (!isInReach(op))
      return;
    current->push(op);
    ++startCount;
    if (config.enableFolding && isConstantLike(op))
      constants.push_back(op);
  }

  void run() {
    startsFromList = !listed.empty();
    rewriteLimit = std::max(mostRewritesOfOne, startCount);
    if (config.maxNumRewrites == GreedyRewriteConfig::noLimit)
      config.maxNumRewrites = getMostRewrites(startCount);
    // Merges equal constants in the order of the program, since only an earlier constant can replace a later
    // one.
    for (Operation *constant : constants)
      if (current->contains(constant) && !constant->use_empty())
        folder.mergeConstant(constant);
    if (config.useTopDownTraversal)
      down.reverse();

    while (!isStopped) {
      if (Operation *op = maybeDead.pop())
        settle(op);
      else if (Operation *next = current->pop())
        shouldPostpone(next) ? other->push(next) : visit(next);
      else if (!other->isEmpty())
        std::swap(current, other);
      else if (Operation *parent = parents.pop())
        add(parent, down);
      else
        return;
    }
  }

  /// The operations of the caller's list that still exist. With `ExistingOps`, the driver ignores all others.
  std::unordered_set<Operation *> listed;
  /// Whether the driver left operations as they are because of a limit.
  bool isIncomplete = false;
  /// Whether the driver stopped early because of a limit.
  bool isStopped = false;
  bool hasChanged = false;

  // Notifications.

  void notifyOperationInserted(Operation *op, OpBuilder::InsertPoint previous) override {
    ForwardingListener::notifyOperationInserted(op, previous);
    noteChange(op);
    addInserted(op, !previous.isSet());
    addBeside(op->getPrevNode(), op->getNextNode());
    // The operations at the old place have new neighbours, too.
    if (Operation *next = previous.getOperation())
      addBeside(next->getPrevNode(), next);
    else if (previous.isSet() && !previous.getBlock()->empty())
      addNearby(&previous.getBlock()->back(), up);
  }
  /// If operations move within a region, only the first and the last of them and their neighbours get another
  /// visit. If all of them did, merging many blocks would take quadratic time.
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
        add(op, down);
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
    noteChange(op);
    folder.forget(op);
    addChanged(op);
  }
  void notifyOperationErased(Operation *op) override {
    ForwardingListener::notifyOperationErased(op);
    noteChange(op);
    addProducers(op);
    addBeside(op->getPrevNode(), op->getNextNode());
    forget(op);
  }
  void notifyRegionDropped(Region &region) override {
    for (Block &block : region)
      for (Operation &op : block)
        forget(&op);
  }

private:
  /// Whether the definition of an operand is still to be visited in this direction. With `onlyShared`,
  /// ignores operands with a single use.
  bool waitsForOperand(Operation *op, bool onlyShared) {
    return std::ranges::any_of(op->getOperands(), [&](Value operand) {
      Operation *producer = operand ? operand.getDefiningOp() : nullptr;
      return producer && current->contains(producer) && !(onlyShared && operand.hasOneUse());
    });
  }
  /// Whether to visit an operation only on the way back. An operation with many operands or uses waits for
  /// the definitions of its operands, because each rewrite of it changes many operations.
  bool shouldPostpone(Operation *op) { return hasManyNeighbours(op) && waitsForOperand(op, false); }

  /// Erases a dead operation, and folds a new one. Adds all others for the way up.
  void settle(Operation *op) {
    bool isNew = rewriteCounts[op] == newRewriteCount;
    if (isOpTriviallyDead(op))
      rewriter.eraseOp(op);
    else if (!config.enableFolding || !isNew || !fold(op))
      add(op, up);
  }

  void visit(Operation *op) {
    root = op;
    if (std::exchange(changedSinceVisit[op], false))
      addNeighbours(op);
    newRewriteCount = rewriteCounts[op] + 1;
    if (isOpTriviallyDead(op))
      rewriter.eraseOp(op);
    else if (newRewriteCount <= rewriteLimit && !(config.enableFolding && fold(op)))
      rewrite(op);
  }

  /// Returns whether the operation was changed or erased.
  bool fold(Operation *op) {
    if (isConstantLike(op))
      return folder.mergeConstant(op);
    dosk::SmallVector<Value, 4> replacements;
    FoldOutcome outcome = folder.fold(op, replacements);
    if (outcome == FoldOutcome::ChangedInPlace) {
      rewriteCounts[op] = newRewriteCount;
      rewriter.finalizeOpModification(op);
      checkLimit(op->getLoc(), "fold");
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
      isStopped = isIncomplete = true;
      return;
    }
    // Set before a pattern runs, because the pattern may erase the operation.
    rewriteCounts[op] = newRewriteCount;
    Location location = op->getLoc();
    bool hadChanged = std::exchange(hasChanged, false);
    const RewritePattern *applied = applyPatterns(candidates, op, rewriter, *this);
    // A pattern that fails after a change counts, too: the change could lead to the same attempt again.
    if (!applied && !hasChanged) {
      rewriteCounts[op] = newRewriteCount - 1;
      hasChanged = hadChanged;
      return;
    }
    if (!hasChanged)
      (void)rewriter.notifyMatchFailure(location, [&](Diagnostic &reason) {
        reason << "pattern '" << applied->getDebugName() << "' succeeded, but didn't report any change";
      });
    // Visits the operation again, because the pattern may match again. If the pattern has erased the
    // operation, its number in `rewriteCounts` is 0.
    else if (applied && !startsFromList && rewriteCounts[op] == newRewriteCount) {
      maybeDead.remove(op);
      add(op, *current);
    }
    hasChanged = true;
    checkLimit(location, applied ? applied->getDebugName() : "a pattern that fails");
    if (applied)
      --config.maxNumRewrites;
  }

  /// Called after each rewrite of an operation. `cause` is what rewrote it.
  void checkLimit(Location location, dosk::StringRef cause) {
    if (newRewriteCount < rewriteLimit)
      return;
    isIncomplete = true;
    vainRewrites += newRewriteCount;
    isStopped |= vainRewrites >= mostVainRewrites;
    (void)rewriter.notifyMatchFailure(location, [&](Diagnostic &reason) {
      reason << "the operation was rewritten too often, the last time by '" << cause << "'";
    });
  }

  /// Whether the operation is in the driver's scope, and not nested too deep.
  bool isInReach(Operation *op) {
    unsigned depth = 0;
    for (Region *region = op->getParentRegion(); region; ++depth) {
      if (region == scope)
        return true;
      if (depth == maxDepth) {
        isIncomplete = true;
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
  bool mayVisit(Operation *op) {
    return isInReach(op) &&
           (config.strictness == GreedyRewriteStrictness::AnyOp || listed.count(op) ||
            (config.strictness == GreedyRewriteStrictness::ExistingAndNewOps && rewriteCounts[op] != 0));
  }

  void noteChange(Operation *op) {
    hasChanged = true;
    // A pattern may create an operation, fill its regions, and destroy it without inserting it. So this only
    // adds parents that are in the program.
    Operation *parent = op->getParentOp();
    if (parent && parent != root && !startsFromList && !parents.contains(parent) && mayVisit(parent))
      parents.push(parent);
  }
  /// Puts an operation on a list, unless it already waits for a visit. Chooses the list for the way back if
  /// an operand has several uses and its definition is still to be visited in this direction: each change of
  /// this definition could cause another rewrite of `op`.
  void add(Operation *op, detail::Worklist &list) {
    if (!down.contains(op) && !up.contains(op) && !maybeDead.contains(op) && mayVisit(op))
      (&list == current && waitsForOperand(op, true) ? other : &list)->push(op);
  }
  void addMaybeDead(Operation *op) {
    if (mayVisit(op))
      maybeDead.push(op);
  }
  /// Adds an operation near a change, because its patterns may look at the changed operation. Doesn't add the
  /// operation that is being rewritten: a pattern could create an operation beside it, and fail, again and
  /// again.
  void addNearby(Operation *op, detail::Worklist &list) {
    if (op && op != root && !startsFromList)
      add(op, list);
  }
  void addBeside(Operation *previous, Operation *next) {
    addNearby(next, down);
    addNearby(previous, up);
  }
  /// Adds a changed operation. Its neighbours are added when it is visited, because it may change often until
  /// then.
  void addChanged(Operation *op) {
    if (!mayVisit(op))
      return addNeighbours(op);
    changedSinceVisit[op] = true;
    add(op, down);
  }
  void addNeighbours(Operation *op) {
    for (OpResult result : op->getResults())
      for (Operation *user : result.getUsers())
        add(user, down);
    for (Value operand : op->getOperands())
      if (operand)
        addNearby(operand.getDefiningOp(), up);
    addBeside(op->getPrevNode(), op->getNextNode());
  }
  void addInserted(Operation *op, bool isNew) {
    hasChanged = true;
    op->walk([&](Operation *nested) {
      if (isNew) {
        rewriteCounts[nested] = newRewriteCount;
        addMaybeDead(nested);
        return;
      }
      folder.forget(nested);
      if (!isInReach(nested))
        dequeue(nested);
      add(nested, down);
    });
    if (!isNew)
      addChanged(op);
  }
  /// Adds the operations that define the operands of an erased operation, because they may be dead now.
  void addProducers(Operation *op) {
    op->walk([&](Operation *nested) {
      for (Value operand : nested->getOperands())
        if (operand && operand.getDefiningOp())
          addMaybeDead(operand.getDefiningOp());
    });
  }
  void dequeue(Operation *op) {
    down.remove(op);
    up.remove(op);
    maybeDead.remove(op);
    parents.remove(op);
  }
  void forget(Operation *op) {
    op->walk([&](Operation *nested) {
      dequeue(nested);
      folder.forget(nested);
      rewriteCounts[nested] = 0;
      changedSinceVisit[nested] = false;
      listed.erase(nested);
    });
  }

  const FrozenRewritePatternSet &patterns;
  GreedyRewriteConfig &config;
  Region *scope;
  PatternRewriter rewriter;
  OperationFolder folder;
  /// Whether the driver starts from a list of the caller. It then adds no operations that only stand near a
  /// change.
  bool startsFromList = false;
  /// The constants among the operations that the driver starts from. May contain erased ones.
  std::vector<Operation *> constants;
  /// The operations to visit on the way down, and those to visit on the way up. No operation is on both
  /// lists.
  detail::Worklist down, up;
  /// The list for the present direction, and the list for the other one.
  detail::Worklist *current = &up, *other = &down;
  /// The parents of changed operations. Their patterns may look at the operations inside. They are visited
  /// when both lists are empty, because a visit may take long.
  detail::Worklist parents;
  /// New operations, and those that lost a user. See `settle`.
  detail::Worklist maybeDead;
  /// Whether an operation has changed since its last visit.
  detail::OperationNumbers changedSinceVisit;
  /// How many rewrites led to an operation, including rewrites of the operations that it was made from.
  detail::OperationNumbers rewriteCounts;
  /// The number in `rewriteCounts` for the operations that the current visit creates.
  uint32_t newRewriteCount = 0;
  /// The operation that is visited. It may have been erased.
  Operation *root = nullptr;
  uint32_t startCount = 0;
  uint32_t rewriteLimit = 0;
  uint32_t vainRewrites = 0;
};

/// Keeps a list of the operations that `walkAndApplyPatterns` has yet to visit.
class SweepListener : public ForwardingListener, public detail::DroppedRegionListener {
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
  void notifyRegionDropped(Region &region) override {
    region.walk([&](Operation *op) { worklist.remove(op); });
  }

private:
  void forgetAll(Operation *op) {
    op->walk([&](Operation *nested) { worklist.remove(nested); });
  }
};

}  // namespace

LogicalResult applyPatternsGreedily(Region &region, const FrozenRewritePatternSet &patterns,
                                    GreedyRewriteConfig config, bool *changed) {
  bool hasConverged = false, hasChanged = false, isStopped = false;
  for (int64_t round = 0; !isStopped && !hasConverged && round < config.maxIterations; ++round) {
    // Within a round, only changes nearby cause another visit, but patterns may look further. So each round
    // starts from all operations, until a round changes nothing.
    GreedyDriver driver(region.getContext(), patterns, config, config.scope ? config.scope : &region);
    region.walk([&](Operation *op) { driver.start(op); });
    driver.run();
    hasConverged = !driver.hasChanged && !driver.isIncomplete;
    hasChanged |= driver.hasChanged;
    isStopped = driver.isStopped;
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
    driver.run();
    result = dosk::success(!driver.isIncomplete);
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
