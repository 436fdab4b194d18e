#pragma once

#include <cstdint>

#include "pyxo/rewrite/PatternRewriter.h"

namespace pyxo {

/// Which operations a driver that starts from a list may take up besides.
enum class GreedyRewriteStrictness {
  /// Whatever it comes across.
  AnyOp,
  /// Those of the list and those that patterns create.
  ExistingAndNewOps,
  /// Those of the list alone.
  ExistingOps,
};

struct GreedyRewriteConfig {
  static constexpr int64_t noLimit = -1;

  /// Whether the operations of a region are first visited from its start; otherwise from its end.
  bool useTopDownTraversal = false;
  /// How often the whole region is gone through; zero or less means not at all, and that is a failure.
  int64_t maxIterations = 10;
  int64_t maxNumRewrites = noLimit;
  GreedyRewriteStrictness strictness = GreedyRewriteStrictness::AnyOp;
  bool enableFolding = true;
  /// Whether equal constants of a region become one.
  bool enableConstantCSE = true;
  RewriterBase::Listener *listener = nullptr;
  /// Operations outside this region are left alone, also those that the driver is given.
  Region *scope = nullptr;
};

/// Folds, removes dead operations and applies patterns to everything in the region until nothing applies any
/// more. Failure means that a limit came first; the IR is valid all the same.
PYXO_EXPORT dosk::LogicalResult applyPatternsGreedily(Region &region, const FrozenRewritePatternSet &patterns,
                                                      GreedyRewriteConfig config = {},
                                                      bool *changed = nullptr);
/// The same for every region of an operation.
PYXO_EXPORT dosk::LogicalResult applyPatternsGreedily(Operation *op, const FrozenRewritePatternSet &patterns,
                                                      GreedyRewriteConfig config = {},
                                                      bool *changed = nullptr);
/// The same for a list of operations, gone through once.
PYXO_EXPORT dosk::LogicalResult applyOpPatternsGreedily(dosk::ArrayRef<Operation *> ops,
                                                        const FrozenRewritePatternSet &patterns,
                                                        GreedyRewriteConfig config = {},
                                                        bool *changed = nullptr, bool *allErased = nullptr);

/// Visits each operation nested in `op` once, innermost first, and applies the first pattern that matches. No
/// folding, and no second look at what changed.
PYXO_EXPORT void walkAndApplyPatterns(Operation *op, const FrozenRewritePatternSet &patterns,
                                      RewriterBase::Listener *listener = nullptr);

}  // namespace pyxo
