#pragma once

#include <deque>
#include <optional>
#include <unordered_map>

#include "pyxo/rewrite/ConversionCasts.h"
#include "pyxo/rewrite/ForwardingListener.h"

namespace pyxo::detail {

enum class ConversionMode { Full, Partial, Analysis };

/// Makes operations legal one after the other. Records every change and can undo it.
class ConversionDriver : public ForwardingListener {
public:
  ConversionDriver(Operation *root, const ConversionTarget &target, const FrozenRewritePatternSet &patterns,
                   const ConversionConfig &config, ConversionMode mode);

  dosk::LogicalResult run();

  // What patterns ask for through the rewriter.

  dosk::LogicalResult legalize(Region *region);
  /// Whether the operation that the conversion was started on would go too. Then it is refused.
  bool refusesToErase(Operation *op) { return refuseIf(op->isAncestor(root)); }
  bool refusesToErase(Block *block) { return refuseIf(block->findAncestorOpInBlock(*root)); }

  void notifyOperationInserted(Operation *op, OpBuilder::InsertPoint previous) override;
  void notifyOperationsMoved(Operation *first, Operation *last, Block *previous) override;
  void notifyBlockInserted(Block *block, Region *previous, Block *previousNext) override;
  void notifyMatchFailure(Location location, dosk::function_ref<void(Diagnostic &)> reason) override;

  ChangeLog log;
  PendingCasts pendingCasts;

private:
  using Legality = ConversionTarget::Legality;

  bool refuseIf(bool mustNotBe) {
    if (mustNotBe)
      log.addRefused();
    return mustNotBe;
  }
  void collect(Operation *op, std::vector<Operation *> &found) const;
  bool isNestedInLegal(Operation *op) const;
  bool isLegalInside(Operation *op) const {
    return op->getNumRegions() != 0 && target.isRecursivelyLegal(op);
  }

  /// A fold or a pattern that has changed something. The operations that it made or modified must become
  /// legal too, each by an attempt of its own.
  struct Step {
    /// Null for a fold.
    const RewritePattern *pattern;
    /// The size of the log before the step, how many patterns had been applied, and the size of the log after
    /// it.
    size_t start, turn, end = 0;
    std::vector<Operation *> products = {};
    size_t nextProduct = 0;
    /// Products that are still illegal, but are used by others, whose conversion may erase them.
    dosk::SmallVector<Operation *, 1> unconverted = {};
    bool hasFailed = false;
  };
  /// The work on an operation that is not legal: steps are tried until one succeeds.
  struct Attempt {
    Operation *op;
    Legality legality;
    size_t stepCount = 0;
    std::optional<Step> step = {};
  };

  /// False when the operation must not stay as it is. Takes no native stack for the products of products.
  bool legalize(Operation *op, Legality legality);
  /// Returns the operations that could not be converted, the one that ended the conversion last.
  std::vector<Operation *> legalize(const std::vector<Operation *> &found);
  /// Applies the next fold or pattern that changes something; false when there is none left.
  bool beginNextStep(Attempt &attempt);
  bool fold(Operation *op);
  bool applyPattern(Operation *op, const RewritePattern &pattern);
  /// Begins an attempt for the next product that is not legal; false when there is none.
  bool beginNextProduct(Step &step);
  void judgeProduct(Step &step, Operation *op, Legality before, bool isLegalized);
  /// Called when no product is left. Undoes the step unless it was successful.
  bool finishStep(Attempt &attempt);
  /// Whether operations that could not be converted have been erased or changed by the conversion of others.
  bool areSettled(dosk::ArrayRef<Operation *> unconverted);
  bool mayChange(Value value);
  bool canMakeCasts(Operation *op, const Step &step);
  /// Both always return false.
  bool undo(const Step &step);
  bool undo(size_t start);
  /// From now on the pattern may be applied again, also if it may not be applied to its own products.
  void leave(const RewritePattern *pattern) {
    if (pattern && !pattern->hasBoundedRewriteRecursion())
      inProgress.pop_back();
  }
  /// Both end the conversion and return false. The first is for patterns that go on for ever.
  bool stopEndless(const RewritePattern &pattern, size_t limit);
  bool stop(std::string reason);
  bool isStopped() const { return !whyStopped.empty(); }
  /// What the target knows nothing of may stay unless all must be legal.
  bool isAcceptable(Legality legality) const {
    return legality == Legality::Legal || (legality == Legality::Unknown && mode != ConversionMode::Full);
  }
  /// The present operations that are not legal, in pre-order.
  std::vector<std::pair<Operation *, Legality>> findUnlegalized();
  void report(Operation *op, Legality legality) const;
  void removeRoundTrips();
  bool makeCasts();
  void recordUnlegalized(const std::vector<std::pair<Operation *, Legality>> &operations) const;
  dosk::LogicalResult giveUp();

  Operation *root;
  const ConversionTarget &target;
  const FrozenRewritePatternSet &patterns;
  const ConversionConfig &config;
  ConversionMode mode;
  Materializer materializer;
  ConversionPatternRewriter rewriter;
  /// What there was to convert when it began.
  std::vector<Operation *> operations;
  /// Each but the first is for a product of the one before, or for an operation in a region that its pattern
  /// converts.
  std::deque<Attempt> attempts;
  /// Patterns that must not be applied now, since their products are being made legal.
  std::vector<const RewritePattern *> inProgress;
  unsigned regionDepth = 0;
  /// Why a pattern that matched was undone last: the cast that it needs can't be made.
  std::string missingCast;
  /// Operations that could not be converted, each with its `missingCast`, if any.
  std::unordered_map<Operation *, std::string> missingCasts;
  /// What an operation needs for which the conversion ends at once; empty as long as it goes on.
  std::string whyStopped;
  /// How many patterns have been applied.
  size_t turns = 0;
  /// How many may be undone that have changed something or had others at work inside them, and how many were.
  /// Else there would be ever more combinations of some that fail.
  size_t mostUndone = 0, undone = 0;
  /// Operations that are converted already, each with the size of the log behind its conversion.
  std::vector<std::pair<size_t, Operation *>> settled;
  /// The same operations, and whether the conversion changed anything.
  PointerMap<bool> changedWhenSettled;
};

}  // namespace pyxo::detail
