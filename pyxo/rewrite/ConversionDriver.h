#pragma once

#include <cstdint>
#include <set>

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
  ConversionPromises promises;

private:
  using Legality = ConversionTarget::Legality;

  bool refuseIf(bool mustNotBe) {
    if (mustNotBe)
      log.addRefused();
    return mustNotBe;
  }
  std::vector<Operation *> collect(dosk::MutableArrayRef<Region> regions) const;
  bool isNestedInLegal(Operation *op) const;
  bool isLegalInside(Operation *op) const {
    return op->getNumRegions() != 0 && target.isRecursivelyLegal(op);
  }

  /// False when the operation must not stay as it is.
  bool legalize(Operation *op, Legality legality);
  bool fold(Operation *op);
  bool applyPatterns(Operation *op);
  /// What an operation looks like, so that one that was undone is known when it comes again. Nothing where
  /// that can't be told.
  std::vector<uintptr_t> describe(Operation *op) const;
  bool applyPattern(Operation *op, const RewritePattern &pattern);
  bool applyRepeatedly(Operation *op, const RewritePattern &pattern);
  bool legalizeProducts(size_t start);
  /// Whether operations for which there was no way have gone with others, or have been changed by them.
  bool areSettled(dosk::ArrayRef<Operation *> hopeless) const;
  bool mayChange(Value value) const;
  bool canKeepPromises(size_t start);
  /// Always false.
  bool undo(size_t start);
  /// What the target knows nothing of may stay unless all must be legal.
  bool isAcceptable(Legality legality) const {
    return legality == Legality::Legal || (legality == Legality::Unknown && mode != ConversionMode::Full);
  }
  /// Operations in the IR as it is that are not legal, those in others behind them.
  std::vector<std::pair<Operation *, Legality>> findUnlegalized() const;
  void report(Operation *op, Legality legality) const;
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
  /// Those whose products are being made legal. They aren't applied to these.
  std::vector<const RewritePattern *> inProgress;
  unsigned depth = 0;
  /// Illegal operations that had their turn, and stay.
  PointerMap<bool> isHopeless;
  /// Set when something would have to be undone that must not be.
  bool isStuck = false;
  /// Set when patterns have made ever more of their own kind. On the way back, no others are tried.
  bool isEndless = false;
  /// How often patterns have failed within others since these began, and which operations have then been in
  /// vain. They would be again, in ever more combinations.
  unsigned failures = 0;
  std::set<std::vector<uintptr_t>> inVain;
  /// Operations that had their turn within a pattern that made a region legal, by the size of the log then.
  std::vector<std::pair<size_t, Operation *>> settled;
  /// The same, with whether that has changed anything.
  PointerMap<bool> isSettled;
};

}  // namespace pyxo::detail
