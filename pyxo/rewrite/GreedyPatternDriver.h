#pragma once

#include <cstdint>

#include "pyxo/rewrite/PatternRewriter.h"

namespace pyxo {

/// Which operations `applyOpPatternsGreedily` visits. `applyPatternsGreedily` visits all operations of the
/// region with each of these values, because it starts again from all of them until nothing changes.
enum class GreedyRewriteStrictness {
  /// Also operations outside the list, when a rewrite affects them.
  AnyOp,
  /// Operations of the list and operations that patterns create.
  ExistingAndNewOps,
  /// Only operations of the list.
  ExistingOps,
};

struct GreedyRewriteConfig {
  /// If `maxNumRewrites` has this value, the default limit applies.
  static constexpr int64_t noLimit = -1;

  /// Whether the driver begins with the first operation; otherwise with the last one. After that, it goes up
  /// and down in turn.
  bool useTopDownTraversal = false;
  /// How often the driver may start from all operations of the region. If zero or less, it fails at once.
  int64_t maxIterations = 10;
  /// The default limit is a million, and more for large programs. It stops patterns that never end.
  int64_t maxNumRewrites = noLimit;
  GreedyRewriteStrictness strictness = GreedyRewriteStrictness::AnyOp;
  bool enableFolding = true;
  /// Whether folding also merges equal constants of a region.
  bool enableConstantCSE = true;
  /// Is notified of each change. If an operation is rewritten too often, `notifyMatchFailure` names the
  /// pattern that rewrote it last.
  RewriterBase::Listener *listener = nullptr;
  /// The driver doesn't change operations outside this region, even if they are in its list.
  Region *scope = nullptr;
};

/// Folds operations, removes dead ones and applies patterns in a region until nothing applies any more. After
/// success, a second run would change nothing. Failure means that a limit was reached; the IR is still valid.
PYXO_EXPORT dosk::LogicalResult applyPatternsGreedily(Region &region, const FrozenRewritePatternSet &patterns,
                                                      GreedyRewriteConfig config = {},
                                                      bool *changed = nullptr);
/// Applies patterns greedily in every region of an operation.
PYXO_EXPORT dosk::LogicalResult applyPatternsGreedily(Operation *op, const FrozenRewritePatternSet &patterns,
                                                      GreedyRewriteConfig config = {},
                                                      bool *changed = nullptr);
/// Applies patterns greedily to a list of operations, in one round: visits operations again only if a rewrite
/// affects them. So a second run may change more.
PYXO_EXPORT dosk::LogicalResult applyOpPatternsGreedily(dosk::ArrayRef<Operation *> ops,
                                                        const FrozenRewritePatternSet &patterns,
                                                        GreedyRewriteConfig config = {},
                                                        bool *changed = nullptr, bool *allErased = nullptr);

/// Visits each operation nested in `op` once, innermost first, and applies the first pattern that matches.
/// Doesn't fold operations, and doesn't visit new operations.
PYXO_EXPORT void walkAndApplyPatterns(Operation *op, const FrozenRewritePatternSet &patterns,
                                      RewriterBase::Listener *listener = nullptr);

}  // namespace pyxo
