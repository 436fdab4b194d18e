#include "pyxo/rewrite/TransformPasses.h"

#include "pyxo/ir/ContextImpl.h"
#include "pyxo/pass/Pass.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "pyxo/rewrite/Inliner.h"

namespace pyxo {
namespace {

/// Folds operations, and applies the canonicalization patterns of all operation classes and dialects.
class CanonicalizePass : public PassWrapper<CanonicalizePass, OperationPass<>> {
public:
  dosk::StringRef getArgument() const override { return "canonicalize"; }
  dosk::StringRef getDescription() const override {
    return "Fold operations and bring them into their preferred form";
  }

  // Collects the patterns once for all operations, because there may be many small functions.
  dosk::LogicalResult initialize(PYXOContext *context) override {
    RewritePatternSet collected(context);
    for (Dialect *dialect : context->getLoadedDialects())
      dialect->getCanonicalizationPatterns(collected);
    for (OperationName name : context->getImpl().operationNames.getRegisteredNames())
      name.getImpl()->getCanonicalizationPatterns(collected, context);
    patterns = std::move(collected);
    return dosk::success();
  }

  void runOnOperation() override {
    GreedyRewriteConfig config;
    // Operands are then folded before the operations that use them, so most operations are visited only once.
    config.useTopDownTraversal = true;
    // Reaching a limit is not an error of the pass: the changes so far remain, and the IR is valid.
    (void)applyPatternsGreedily(getOperation(), patterns, config);
  }

private:
  FrozenRewritePatternSet patterns;
};

class InlinePass : public PassWrapper<InlinePass, OperationPass<>> {
public:
  dosk::StringRef getArgument() const override { return "inline"; }
  dosk::StringRef getDescription() const override {
    return "Replace calls by the bodies of the functions they call";
  }
  void runOnOperation() override { inlineCalls(getOperation()); }
};

}  // namespace

void registerTransformPasses() {
  PassRegistration<CanonicalizePass>();
  PassRegistration<InlinePass>();
}

}  // namespace pyxo
