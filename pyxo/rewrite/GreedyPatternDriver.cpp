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

/// The limit for the rewrites of one operation, including those that led to its creation. It stops patterns
/// that match their own products. A driver that starts from more operations takes their number as the limit,
/// because an ordinary rule may move an operation through the whole program.
constexpr uint32_t smallestRewriteLimit = 10'000;
/// The driver stops when operations that reached their limit took this many rewrites together.
constexpr uint32_t mostVainRewrites = 1'000'000;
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
    listener.notifyPatternEnd(*pattern, status);
    if (succeeded(status))
      return pattern;
  }
  return nullptr;
}

/// Removes, folds or rewrites operations until nothing applies any more. The driver is notified of every
/// change, and passes the notification on to the configured listener.
///
/// The driver goes through the program up and down in turn. First, it visits all operations that it starts
/// from; later, only those that a change concerns. On the way down, it visits changed operations and what
/// comes after them, such as their users. On the way up, it visits new operations and what comes before a
/// change, such as the operations that define operands. So if each change makes the next one possible, all of
/// them happen on one way.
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

  /// Adds an operation to start from. The operations must be added in the order of the program.
  void start(Operation *op) {
    if (!isInReach(op))
      return;
    up.push(op);
    rewriteLimit = std::max(rewriteLimit, ++startCount);
    if (config.enableFolding && isConstantLike(op))
      constants.push_back(op);
  }

  void run() {
    startsFromList = !listed.empty();
    // Merges equal constants in the order of the program, so that each use is changed only once.
    for (Operation *constant : constants)
      if (up.contains(constant) && !constant->use_empty())
        folder.mergeConstant(constant);
    if (config.useTopDownTraversal) {
      while (Operation *op = up.pop())
        down.push(op);
      std::swap(now, later);
    }

    while (!isStopped) {
      if (Operation *op = unsorted.pop())
        sort(op);
      else if (Operation *next = now->pop())
        hasManyNeighbours(next) && isTooEarly(next) ? later->push(next) : visit(next);
      else if (!later->isEmpty())
        std::swap(now, later);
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
    addInserted(op, !previous.isSet());
    addSurroundings(op);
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
    hasChanged = true;
    folder.forget(op);
    addChanged(op);
  }
  void notifyOperationErased(Operation *op) override {
    ForwardingListener::notifyOperationErased(op);
    hasChanged = true;
    addProducers(op);
    addSurroundings(op);
    forget(op);
  }

private:
  /// Whether it saves time to visit an operation on the way back, because another one that defines an operand
  /// is still to be visited on this way:
  /// - If other operations use this operand, too, it probably stays, and each of its changes could lead to a
  ///   rewrite of `op`.
  /// - If `op` has many operands or uses, each rewrite would change many operations.
  bool isTooEarly(Operation *op) {
    bool waitsForAll = hasManyNeighbours(op);
    auto isOtherUser = [&](Operation *user) { return user != op; };
    return std::ranges::any_of(op->getOperands(), [&](Value operand) {
      Operation *producer = operand ? operand.getDefiningOp() : nullptr;
      return producer && now->contains(producer) &&
             (waitsForAll || std::ranges::any_of(operand.getUsers(), isOtherUser));
    });
  }

  /// Erases an operation if it is dead. Otherwise, adds it for the way up.
  void sort(Operation *op) {
    if (isOpTriviallyDead(op))
      rewriter.eraseOp(op);
    else
      add(op, up);
  }

  void visit(Operation *op) {
    if (std::exchange(isChanged[op], false))
      addNeighbours(op);
    generation = generations[op] + 1;
    if (isOpTriviallyDead(op))
      rewriter.eraseOp(op);
    else if (generation <= rewriteLimit && !(config.enableFolding && fold(op)))
      rewrite(op);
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
    generations[op] = generation;
    Location location = op->getLoc();
    bool hadChanged = std::exchange(hasChanged, false);
    const RewritePattern *applied = applyPatterns(candidates, op, rewriter, *this);
    if (!applied) {
      generations[op] = generation - 1;
      hasChanged |= hadChanged;
      return;
    }
    --config.maxNumRewrites;
    if (!std::exchange(hasChanged, true))
      (void)rewriter.notifyMatchFailure(location, [&](Diagnostic &reason) {
        reason << "pattern '" << applied->getDebugName() << "' succeeded, but didn't report any change";
      });
    checkLimit(location, applied->getDebugName());
  }

  /// Called after each rewrite of an operation. `cause` is what rewrote it.
  void checkLimit(Location location, dosk::StringRef cause) {
    if (generation < rewriteLimit)
      return;
    isIncomplete = true;
    vainRewrites += generation;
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
            (config.strictness == GreedyRewriteStrictness::ExistingAndNewOps && generations[op] != 0));
  }

  /// Puts an operation on a list, unless it is on one already.
  void add(Operation *op, detail::Worklist &list) {
    if (!down.contains(op) && !up.contains(op) && !unsorted.contains(op) && mayVisit(op))
      (&list == now && isTooEarly(op) ? later : &list)->push(op);
  }
  void addUnsorted(Operation *op) {
    if (mayVisit(op))
      unsorted.push(op);
  }
  /// Adds a changed operation. Its neighbours are added when it is visited, because it may change often until
  /// then.
  void addChanged(Operation *op) {
    isChanged[op] = true;
    add(op, down);
  }
  void addNeighbours(Operation *op) {
    for (OpResult result : op->getResults())
      for (Operation *user : result.getUsers())
        add(user, down);
    if (startsFromList)
      return;
    for (Value operand : op->getOperands())
      if (Operation *producer = operand ? operand.getDefiningOp() : nullptr;
          producer && !isConstantLike(producer))
        add(producer, up);
    addSurroundings(op);
  }
  /// Adds the operations whose rules may look at the place where `op` stands.
  void addSurroundings(Operation *op) {
    if (startsFromList)
      return;
    if (Operation *parent = op->getParentOp())
      add(parent, down);
    if (Operation *next = op->getNextNode())
      add(next, down);
    if (Operation *previous = op->getPrevNode())
      add(previous, up);
  }
  void addInserted(Operation *op, bool isNew) {
    hasChanged = true;
    op->walk([&](Operation *nested) {
      if (isNew) {
        generations[nested] = generation;
        addUnsorted(nested);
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
  /// Adds the operations that define the operands of an erased operation, because they may be dead now. Skips
  /// constants that still have another user: nothing changes for them.
  void addProducers(Operation *op) {
    op->walk([&](Operation *nested) {
      for (Value operand : nested->getOperands()) {
        Operation *producer = operand ? operand.getDefiningOp() : nullptr;
        if (producer && (!isConstantLike(producer) || *operand.getUsers().begin() == nested))
          addUnsorted(producer);
      }
    });
  }
  void dequeue(Operation *op) {
    down.remove(op);
    up.remove(op);
    unsorted.remove(op);
  }
  void forget(Operation *op) {
    op->walk([&](Operation *nested) {
      dequeue(nested);
      folder.forget(nested);
      generations[nested] = 0;
      isChanged[nested] = false;
      listed.erase(nested);
    });
  }

  const FrozenRewritePatternSet &patterns;
  GreedyRewriteConfig &config;
  Region *scope;
  PatternRewriter rewriter;
  OperationFolder folder;
  /// Whether the driver starts from a list. It then visits only users of changed operations, not their other
  /// neighbours.
  bool startsFromList = false;
  /// The constants among the operations that the driver starts from. Later, they may be erased.
  std::vector<Operation *> constants;
  /// The operations to visit on the way down, and those to visit on the way up. No operation is on both
  /// lists.
  detail::Worklist down, up;
  /// The list for the present way, and the list for the way back.
  detail::Worklist *now = &up, *later = &down;
  /// New operations, and those that lost a user. After each visit, `sort` erases them or adds them for the
  /// way up.
  detail::Worklist unsorted;
  /// Whether an operation has changed since its last visit.
  detail::OperationNumbers isChanged;
  /// How many rewrites led to an operation, including rewrites of the operations that it was made from.
  detail::OperationNumbers generations;
  /// The number in `generations` for the operations that the current visit creates.
  uint32_t generation = 0;
  uint32_t startCount = 0;
  uint32_t rewriteLimit = smallestRewriteLimit;
  uint32_t vainRewrites = 0;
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
  bool hasConverged = false, hasChanged = false, isStopped = false;
  for (int64_t round = 0; !isStopped && !hasConverged && round < config.maxIterations; ++round) {
    // Each driver starts with all operations. If it changes nothing, another run would change nothing either.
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
