#pragma once

#include "pyxo/pass/Pass.h"
#include "pyxo/rewrite/GreedyPatternDriver.h"

namespace test {

/// A pass that tests something: a name, a description and its patterns.
///
///   struct TestFoldTypeConvertingOp : TestPass<TestFoldTypeConvertingOp> {
///     static constexpr const char *argument = "test-fold-type-converting-op";
///     static constexpr const char *description = "Fold operations on floats whose results are integers";
///     void addPatterns(RewritePatternSet &patterns) override { patterns.add(foldSign).add(foldLessThan); }
///   };
///
/// Its file ends with the function that makes it known, which `Passes.cpp` calls.
template <class Class, class OpT = void>
class TestPass : public pyxo::PassWrapper<Class, pyxo::OperationPass<OpT>> {
public:
  dosk::StringRef getArgument() const final { return Class::argument; }
  dosk::StringRef getDescription() const final { return Class::description; }

protected:
  virtual void addPatterns(pyxo::RewritePatternSet &) {}
  /// Until none matches any more, unless the pass has its own way. Stopping at a limit is no failure then.
  virtual dosk::LogicalResult applyPatterns(const pyxo::FrozenRewritePatternSet &patterns) {
    static_cast<void>(pyxo::applyPatternsGreedily(this->getOperation(), patterns));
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
