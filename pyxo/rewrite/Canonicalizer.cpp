#include "pyxo/rewrite/Canonicalizer.h"

#include "pyxo/ir/ContextImpl.h"
#include "pyxo/pass/Pass.h"
#include "pyxo/rewrite/Inliner.h"

namespace pyxo {

dosk::LogicalResult canonicalize(Operation *op, GreedyRewriteConfig config) {
  PYXOContext *context = op->getContext();
  RewritePatternSet patterns(context);
  for (Dialect *dialect : context->getLoadedDialects())
    dialect->getCanonicalizationPatterns(patterns);
  for (OperationName name : context->getImpl().operationNames.getRegisteredNames())
    name.getImpl()->getCanonicalizationPatterns(patterns, context);
  return applyPatternsGreedily(op, FrozenRewritePatternSet(std::move(patterns)), config);
}

namespace {

class CanonicalizePass : public PassWrapper<CanonicalizePass, OperationPass<>> {
public:
  dosk::StringRef getArgument() const override { return "canonicalize"; }
  dosk::StringRef getDescription() const override { return "Fold operations and bring them into their preferred form"; }
  // Stopping at a limit is no failure: what has been done stands.
  void runOnOperation() override { (void)canonicalize(getOperation()); }
};

class InlinePass : public PassWrapper<InlinePass, OperationPass<>> {
public:
  dosk::StringRef getArgument() const override { return "inline"; }
  dosk::StringRef getDescription() const override { return "Replace calls by the bodies of the functions they call"; }
  void runOnOperation() override { inlineCalls(getOperation()); }
};

}  // namespace

void registerTransformPasses() {
  PassRegistration<CanonicalizePass>();
  PassRegistration<InlinePass>();
}

}  // namespace pyxo
