#include "pyxo/rewrite/Canonicalizer.h"

#include "pyxo/ir/ContextImpl.h"
#include "pyxo/pass/Pass.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"
#include "pyxo/rewrite/Inliner.h"

namespace pyxo {

static FrozenRewritePatternSet collectPatterns(PYXOContext *context) {
  RewritePatternSet patterns(context);
  for (Dialect *dialect : context->getLoadedDialects())
    dialect->getCanonicalizationPatterns(patterns);
  for (OperationName name : context->getImpl().operationNames.getRegisteredNames())
    name.getImpl()->getCanonicalizationPatterns(patterns, context);
  return patterns;
}

/// Visits operations from top to bottom, so that operands are folded before the operations that use them.
/// Most operations are then visited only once.
static dosk::LogicalResult canonicalize(Operation *op, const FrozenRewritePatternSet &patterns) {
  GreedyRewriteConfig config;
  config.useTopDownTraversal = true;
  return applyPatternsGreedily(op, patterns, config);
}

dosk::LogicalResult canonicalize(Operation *op) {
  return canonicalize(op, collectPatterns(op->getContext()));
}

namespace {

class CanonicalizePass : public PassWrapper<CanonicalizePass, OperationPass<>> {
public:
  dosk::StringRef getArgument() const override { return "canonicalize"; }
  dosk::StringRef getDescription() const override {
    return "Fold operations and bring them into their preferred form";
  }
  // Collects the patterns once for all operations, because there may be many small functions.
  dosk::LogicalResult initialize(PYXOContext *context) override {
    patterns = collectPatterns(context);
    return dosk::success();
  }
  // Reaching a limit is not an error of the pass: the changes so far remain, and the IR is valid.
  void runOnOperation() override { (void)canonicalize(getOperation(), patterns); }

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
