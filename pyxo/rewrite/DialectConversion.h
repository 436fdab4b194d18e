#pragma once

#include "dosk/OrderedSet.h"
#include "pyxo/rewrite/ConversionPattern.h"
#include "pyxo/rewrite/ConversionTarget.h"

namespace pyxo {

/// When the conversion folds operations that are not legal.
enum class DialectConversionFoldingMode {
  Never = 0,
  BeforePatterns = 1,
  AfterPatterns = 2,
};

struct ConversionConfig {
  /// Receives the reasons why patterns did not match or were undone.
  std::function<void(Diagnostic &)> notifyCallback;
  /// The set to which a full or partial conversion adds the operations that are not legal at its end: illegal
  /// operations, and operations for which the target has no rule.
  dosk::SetVector<Operation *> *unlegalizedOps = nullptr;
  /// The set to which an analysis adds the operations that could be made legal.
  dosk::SetVector<Operation *> *legalizableOps = nullptr;
  /// Is notified of all changes by patterns and type converters, but not when the conversion undoes them.
  RewriterBase::Listener *listener = nullptr;
  /// Whether type converters create the operations that connect values of different types. If false,
  /// "builtin.unrealized_conversion_cast" connects them.
  bool buildMaterializations = true;
  /// Whether the conversion may undo the changes of a pattern and try the next one. If false, it fails
  /// instead. An analysis ignores this option.
  bool allowPatternRollback = true;
  DialectConversionFoldingMode foldingMode = DialectConversionFoldingMode::BeforePatterns;
  /// Whether each cast that stays gets the attribute "materialization": "source" if it converts to an old
  /// type, "target" if it converts to a new type. Only used if `buildMaterializations` is false.
  bool attachDebugMaterializationKind = false;
};

// These functions convert an operation and everything nested in it. Patterns are tried on illegal operations,
// and on those for which the target has no rule. They replace these operations in one or several steps. The
// changes of a pattern stay only if the operations that it created can be made legal too. Otherwise, they are
// undone, and the next pattern is tried. If a conversion fails, it reports the reason.

/// Makes all operations legal. If that is impossible, fails and changes nothing.
PYXO_EXPORT dosk::LogicalResult applyFullConversion(Operation *op, const ConversionTarget &target,
                                                    const FrozenRewritePatternSet &patterns,
                                                    ConversionConfig config = {});
/// Makes all illegal operations legal. Operations for which the target has no rule may stay.
///
/// If an operation stays illegal, the conversion reports it and fails, but keeps all other changes. It undoes
/// all changes only if an operand or a branch can't be made valid, if a limit is reached, or if a pattern
/// must be undone although `allowPatternRollback` is false.
PYXO_EXPORT dosk::LogicalResult applyPartialConversion(Operation *op, const ConversionTarget &target,
                                                       const FrozenRewritePatternSet &patterns,
                                                       ConversionConfig config = {});
/// Finds the operations that a partial conversion could make legal. Changes nothing.
PYXO_EXPORT dosk::LogicalResult applyAnalysisConversion(Operation *op, const ConversionTarget &target,
                                                        const FrozenRewritePatternSet &patterns,
                                                        ConversionConfig config = {});

}  // namespace pyxo
