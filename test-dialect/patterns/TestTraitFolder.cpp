#include "pyxo/dialects/func/FuncOps.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;

namespace {

/// Folds the operations of a function, also by their traits. Without patterns, the greedy driver only folds,
/// and removes dead operations.
struct TestTraitFolder : TestPass<TestTraitFolder, func::FuncOp> {
  static constexpr const char *argument = "test-trait-folder";
  static constexpr const char *description = "Run trait folding";
};

}  // namespace

namespace test {

void registerTestTraitFolder() { PassRegistration<TestTraitFolder>(); }

}  // namespace test
