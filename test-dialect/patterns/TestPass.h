#pragma once

#include "pyxo/pass/Pass.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"

namespace test {

/// A pass for tests: a name, a description and patterns.
///
///   struct TestFoldTypeConvertingOp : TestPass<TestFoldTypeConvertingOp> {
///     static constexpr const char *argument = "test-fold-type-converting-op";
///     static constexpr const char *description = "Fold operations on floats whose results are integers";
///     void addPatterns(RewritePatternSet &patterns) override { patterns.add(foldSign).add(foldLessThan); }
///   };
///   void registerTestFoldTypeConvertingOp() { PassRegistration<TestFoldTypeConvertingOp>(); }
///
/// `Passes.cpp` declares and calls the function that registers the pass.
template <class Class, class OpT = void>
class TestPass : public pyxo::PassWrapper<Class, pyxo::OperationPass<OpT>> {
public:
  dosk::StringRef getArgument() const final { return Class::argument; }
  dosk::StringRef getDescription() const final { return Class::description; }

protected:
  virtual void addPatterns(pyxo::RewritePatternSet &) {}
  /// Applies the patterns until none matches any more. The pass succeeds even if a limit stops the driver. A
  /// pass may override this.
  virtual dosk::LogicalResult applyPatterns(const pyxo::FrozenRewritePatternSet &patterns) {
    (void)pyxo::applyPatternsGreedily(this->getOperation(), patterns);
    return dosk::success();
  }

  void runOnOperation() override {
    pyxo::RewritePatternSet patterns(this->getContext());
    addPatterns(patterns);
    if (failed(applyPatterns(std::move(patterns))))
      this->signalPassFailure();
  }
};

}  // namespace test
