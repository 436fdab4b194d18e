#pragma once

#include <deque>
#include <optional>
#include <unordered_map>

#include "pyxo/rewrite/ConversionCasts.h"
#include "pyxo/rewrite/ForwardingListener.h"

namespace pyxo::detail {

enum class ConversionMode { Full, Partial, Analysis };

/// Makes the operations of a program legal, one after the other. Can undo every change.
///
/// For example, "x.double" is illegal, and two patterns match it. The driver begins an attempt for it. The
/// first step of this attempt applies the first pattern, which replaces the operation by "x.add". This
/// product is illegal, too, so it gets an attempt of its own. If no pattern makes "x.add" legal, the first
/// step has failed. The driver undoes it, and the next step applies the second pattern to "x.double".
class ConversionDriver : public ForwardingListener {
public:
  ConversionDriver(Operation *startOperation, const ConversionTarget &target,
                   const FrozenRewritePatternSet &patterns, const ConversionConfig &config,
                   ConversionMode mode);

  dosk::LogicalResult run();

  // Called by patterns, through the rewriter.

  dosk::LogicalResult legalize(Region *region);
  /// Refuses to erase the start operation, or anything that contains it. Returns whether it refused.
  bool refusesToErase(Operation *op) { return refuseIf(op->isAncestor(startOperation)); }
  bool refusesToErase(Block *block) { return refuseIf(block->findAncestorOpInBlock(*startOperation)); }

  void notifyOperationInserted(Operation *op, OpBuilder::InsertPoint previous) override;
  void notifyOperationsMoved(Operation *first, Operation *last, Block *previous) override;
  void notifyBlockInserted(Block *block, Region *previous, Block *previousNext) override;
  void notifyMatchFailure(Location location, dosk::function_ref<void(Diagnostic &)> reason) override;

  ChangeLog log;
  PendingCasts pendingCasts;

private:
  using Legality = ConversionTarget::Legality;

  /// If the change is forbidden, records that the current pattern must be undone. Returns `isForbidden`.
  bool refuseIf(bool isForbidden) {
    if (isForbidden)
      log.addRefused();
    return isForbidden;
  }
  void collect(Operation *op, std::vector<Operation *> &found) const;
  bool isNestedInLegal(Operation *op) const;
  bool isLegalInside(Operation *op) const {
    return op->getNumRegions() != 0 && target.isRecursivelyLegal(op);
  }

  /// A fold or a pattern that changed something. Its products, the operations that it created or modified,
  /// must become legal too, each by an attempt of its own.
  struct Step {
    /// Null for a fold.
    const RewritePattern *pattern;
    /// The size of the log before the step.
    size_t start;
    /// The value of `patternCount` at the start of the step, with `pattern` already counted. If
    /// `patternCount` has grown since, other patterns were tried during the step: on its products, or in a
    /// region that `pattern` converts.
    size_t patternNumber;
    /// The size of the log before the products are converted. Stays 0 if the fold or pattern fails.
    size_t end = 0;
    std::vector<Operation *> products = {};
    size_t nextProduct = 0;
    /// Operations that must be legal or erased at the end of the step. These are the operation of the
    /// attempt, and illegal products with users: the conversion of the users may erase them.
    dosk::SmallVector<Operation *, 1> toRecheck = {};
    bool hasFailed = false;
  };
  /// The work on an operation that is not legal: tries the candidates until a step succeeds.
  struct Attempt {
    Operation *op;
    Legality legality;
    unsigned nextCandidate = 0;
    /// The patterns to try, in this order. Null stands for a fold.
    dosk::SmallVector<const RewritePattern *, 2> candidates = {};
    std::optional<Step> step = {};
  };

  /// Converts an operation and then its products, with a stack in place of recursive calls. True if the
  /// operation is now acceptable or erased.
  bool legalize(Operation *op, Legality legality);
  /// Returns the operations that could not be converted. The last one may have stopped the conversion.
  std::vector<Operation *> legalize(const std::vector<Operation *> &found);
  void beginAttempt(Operation *op, Legality legality);
  /// Applies the next candidate that changes something. False if none is left.
  bool beginNextStep(Attempt &attempt);
  dosk::LogicalResult fold(Operation *op);
  /// Applies the pattern or, if it is null, folds the operation.
  dosk::LogicalResult applyOnce(const RewritePattern *pattern, Operation *op);
  /// Calls `applyOnce`, and repeats folds and patterns with bounded recursion. If it returns false, the
  /// changes must be undone.
  bool apply(const RewritePattern *pattern, Operation *op);
  /// Begins an attempt for the next product that is not legal. False if none is left.
  bool beginNextProduct(Step &step);
  /// Called after the attempt for a product. Decides whether the step has failed because of this product.
  void judgeProduct(Step &step, Operation *op, Legality before, bool isLegalized);
  /// Reports the operation because of which the step will be undone. Always returns false.
  bool fail(Step &step, Operation *op, dosk::StringRef state);
  /// Called when all products are done. Undoes the step if it failed.
  bool finishStep(Attempt &attempt);
  /// Returns the first operation that still exists and still must be converted. Null if there is none.
  Operation *findUnsettled(dosk::ArrayRef<Operation *> unconverted);
  bool mayChange(Value value);
  bool canMakeCasts(Operation *op, const Step &step);
  /// The two `undo` functions undo changes, and always return false.
  bool undo(const Step &step);
  bool undo(size_t start);
  /// Puts a pattern into `inProgress` until its products are legal or undone. Returns false if it is already
  /// there, and so must not be applied.
  bool enter(const RewritePattern *pattern, const Attempt &attempt);
  /// Must be called when the products of a pattern are legal or undone.
  void leave(const RewritePattern *pattern) {
    if (pattern && !pattern->hasBoundedRewriteRecursion())
      inProgress.pop_back();
  }
  /// `stop` ends the conversion and returns false. So does `stopEndless`, for a pattern that never ends.
  bool stopEndless(const RewritePattern &pattern, size_t limit);
  bool stop(std::string reason);
  bool isStopped() const { return !whyStopped.empty(); }
  /// Operations that the target doesn't know may stay, except in a full conversion.
  bool isAcceptable(Legality legality) const {
    return legality == Legality::Legal || (legality == Legality::Unknown && mode != ConversionMode::Full);
  }
  /// All operations that are not legal now, in pre-order.
  std::vector<std::pair<Operation *, Legality>> findUnlegalized();
  void report(Operation *op, Legality legality) const;
  void removeRoundTrips();
  bool makeCasts();
  void recordUnlegalized(const std::vector<std::pair<Operation *, Legality>> &operations) const;
  dosk::LogicalResult giveUp();

  /// The operation on which the conversion was started.
  Operation *startOperation;
  const ConversionTarget &target;
  const FrozenRewritePatternSet &patterns;
  const ConversionConfig &config;
  ConversionMode mode;
  Materializer materializer;
  ConversionPatternRewriter rewriter;
  /// The operations to convert, collected before the first change.
  std::vector<Operation *> operations;
  /// A stack: each attempt works on a product of the attempt below it, or on an operation in a region that
  /// the pattern of that attempt converts.
  std::deque<Attempt> attempts;
  /// Patterns without bounded recursion whose products are being made legal. They must not be applied to
  /// these products.
  std::vector<const RewritePattern *> inProgress;
  unsigned regionDepth = 0;
  /// The reason why the last matching pattern was undone.
  std::string whyUndone;
  /// The operations that could not be converted, each with its `whyUndone`, which is empty if no pattern
  /// matched.
  std::unordered_map<Operation *, std::string> unconvertible;
  /// The reason why the conversion ends early; empty while it goes on.
  std::string whyStopped;
  /// The number of patterns that were tried, including those that didn't match.
  size_t patternCount = 0;
  /// How many patterns may be undone, and how many were. Without a limit, trying all combinations of patterns
  /// that fail could take forever.
  size_t mostUndone = 0, undone = 0;
  /// Legalized operations that may be visited again, each with the size of the log after its conversion.
  std::vector<std::pair<size_t, Operation *>> settled;
  /// For each operation in `settled`: whether its conversion changed anything.
  PointerMap<bool> changedWhenSettled;
};

}  // namespace pyxo::detail
