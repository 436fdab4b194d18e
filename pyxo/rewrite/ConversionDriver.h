#pragma once

#include <unordered_map>

#include "pyxo/rewrite/ConversionCasts.h"
#include "pyxo/rewrite/ForwardingListener.h"

namespace pyxo::detail {

enum class ConversionMode { Full, Partial, Analysis };

/// Makes operations legal one after the other. It hears of every change and can undo it.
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

  /// False when the operation must not stay as it is.
  bool legalize(Operation *op, Legality legality);
  bool fold(Operation *op);
  bool applyPatterns(Operation *op);
  bool applyPattern(Operation *op, const RewritePattern &pattern);
  bool applyRepeatedly(Operation *op, const RewritePattern &pattern);
  bool legalizeNewOrModified(size_t start);
  /// Whether operations for which there was no way have gone with others, or have been changed by them.
  bool areSettled(dosk::ArrayRef<Operation *> unconverted);
  bool mayChange(Value value);
  bool canMakeCasts(Operation *op, size_t start);
  /// Always false.
  bool undo(size_t start);
  /// Ends the conversion. Always false.
  bool stop(std::string reason);
  bool isStopped() const { return !whyStopped.empty(); }
  /// What the target knows nothing of may stay unless all must be legal.
  bool isAcceptable(Legality legality) const {
    return legality == Legality::Legal || (legality == Legality::Unknown && mode != ConversionMode::Full);
  }
  /// Operations in the IR as it is that are not legal, those in others behind them.
  std::vector<std::pair<Operation *, Legality>> findUnlegalized();
  void report(Operation *op, Legality legality) const;
  bool makeCasts();
  void recordUnlegalized(const std::vector<std::pair<Operation *, Legality>> &operations) const;
  /// Makes the IR what it was.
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
  /// Those whose products are being made legal. They aren't applied to these.
  std::vector<const RewritePattern *> inProgress;
  unsigned depth = 0;
  /// Illegal operations that had their turn, and stay, with what stood in the way of patterns that matched.
  std::unordered_map<Operation *, std::string> obstacles;
  /// What an operation needs for which the conversion ends at once; empty as long as it goes on.
  std::string whyStopped;
  /// How many patterns have had their turn.
  size_t turns = 0;
  /// How many may be undone that have changed something or had others at work inside them, and how many were.
  /// Else there would be ever more combinations of some that fail.
  size_t mostUndone = 0, undone = 0;
  /// Operations that had their turn within a pattern that made a region legal, by the size of the log then.
  std::vector<std::pair<size_t, Operation *>> settled;
  /// The same, with whether that has changed anything.
  PointerMap<bool> changedWhenSettled;
};

}  // namespace pyxo::detail
