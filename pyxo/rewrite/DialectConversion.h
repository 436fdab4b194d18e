#pragma once

#include "dosk/OrderedSet.h"
#include "pyxo/rewrite/ConversionPattern.h"
#include "pyxo/rewrite/ConversionTarget.h"

namespace pyxo {

/// When operations that are not legal are folded.
enum class DialectConversionFoldingMode {
  Never = 0,
  BeforePatterns = 1,
  AfterPatterns = 2,
};

struct ConversionConfig {
  /// Hears why patterns did not match.
  std::function<void(Diagnostic &)> notifyCallback;
  /// Filled by a partial conversion with the operations that it left although nothing says that they are
  /// legal.
  dosk::SetVector<Operation *> *unlegalizedOps = nullptr;
  /// Filled by an analysis with the operations that could be made legal.
  dosk::SetVector<Operation *> *legalizableOps = nullptr;
  RewriterBase::Listener *listener = nullptr;
  /// Else values of different types stay connected by "builtin.unrealized_conversion_cast".
  bool buildMaterializations = true;
  /// Else a pattern whose changes would have to be undone ends the conversion.
  bool allowPatternRollback = true;
  DialectConversionFoldingMode foldingMode = DialectConversionFoldingMode::BeforePatterns;
  /// Marks the casts that stay: "source" leads back to an old type, "target" to a new one.
  bool attachDebugMaterializationKind = false;
};

// Conversions of an operation and all that is nested in it, by patterns that each take what is not legal a
// step closer. A pattern counts only when its products can be made legal too; else it is undone and the next
// one has its turn. What stops a conversion is reported.

/// Everything must be legal in the end; else nothing changes.
PYXO_EXPORT dosk::LogicalResult applyFullConversion(Operation *op, const ConversionTarget &target,
                                                    const FrozenRewritePatternSet &patterns,
                                                    ConversionConfig config = {});
/// Nothing may stay that is illegal. What the target says nothing about may. Each operation that can't be
/// made legal is reported, and the others are converted all the same, unless a value is left in a type that
/// nothing can make, or a branch that doesn't pass what its successor takes by now.
PYXO_EXPORT dosk::LogicalResult applyPartialConversion(Operation *op, const ConversionTarget &target,
                                                       const FrozenRewritePatternSet &patterns,
                                                       ConversionConfig config = {});
/// Only finds out what a partial conversion could make legal.
PYXO_EXPORT dosk::LogicalResult applyAnalysisConversion(Operation *op, const ConversionTarget &target,
                                                        const FrozenRewritePatternSet &patterns,
                                                        ConversionConfig config = {});

}  // namespace pyxo
