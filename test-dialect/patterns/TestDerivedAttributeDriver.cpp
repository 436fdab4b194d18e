#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/interfaces/DerivedAttributeOpInterface.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;

namespace {

/// Emits a remark for each derived attribute of each operation.
struct TestDerivedAttributeDriver : TestPass<TestDerivedAttributeDriver, func::FuncOp> {
  static constexpr const char *argument = "test-derived-attr";
  static constexpr const char *description = "Run test derived attributes";

  void runOnOperation() override {
    getOperation()->walk([](Operation *op) {
      auto deriving = dyn_cast<DerivedAttributeOpInterface>(op);
      DictionaryAttr derived = deriving ? deriving.materializeDerivedAttributes() : DictionaryAttr();
      if (!derived)
        return;
      for (const NamedAttribute &attribute : derived.getValue())
        op->emitRemark() << attribute.getName().getValue() << " = " << attribute.getValue();
    });
  }
};

}  // namespace

namespace test {

void registerTestDerivedAttributeDriver() { PassRegistration<TestDerivedAttributeDriver>(); }

}  // namespace test
