#include "patterns/Passes.h"
#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/pass/Pass.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"

using namespace pyxo;

namespace {

/// Folds the operations of a function, by their own rules and those of their traits.
struct TestTraitFolder : PassWrapper<TestTraitFolder, OperationPass<func::FuncOp>> {
  dosk::StringRef getArgument() const override { return "test-trait-folder"; }
  dosk::StringRef getDescription() const override { return "Run trait folding"; }
  // Without patterns the driver only folds and removes what is dead. Stopping at a limit is no failure.
  void runOnOperation() override {
    static_cast<void>(applyPatternsGreedily(getOperation(), FrozenRewritePatternSet()));
  }
};

}  // namespace

void pyxo::registerTestTraitsPass() { PassRegistration<TestTraitFolder>(); }
