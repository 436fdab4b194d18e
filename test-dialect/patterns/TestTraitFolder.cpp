#include "pyxo/dialects/func/FuncOps.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;

namespace {

/// Folds the operations of a function, by their own rules and those of their traits: without patterns, the
/// driver does that and removes what is dead.
struct TestTraitFolder : TestPass<TestTraitFolder, func::FuncOp> {
  static constexpr const char *argument = "test-trait-folder";
  static constexpr const char *description = "Run trait folding";
};

}  // namespace

namespace test {

void registerTestTraitFolder() { PassRegistration<TestTraitFolder>(); }

}  // namespace test
