/*
 * Walks a function and emits a remark for each attribute that its operations derive, in the form
 * "name = value". The IR stays unchanged.
 */
#include "patterns/PatternsTestPass.h"
#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/interfaces/DerivedAttributeOpInterface.h"

using namespace pyxo;

namespace {

/// Reports the attributes that operations derive from the rest of them.
struct TestDerivedAttributeDriver : PassWrapper<TestDerivedAttributeDriver, OperationPass<func::FuncOp>> {
  dosk::StringRef getArgument() const override { return "test-derived-attr"; }
  dosk::StringRef getDescription() const override { return "Run test derived attributes"; }

  void runOnOperation() override {
    getOperation()->walk([](Operation *op) {
      auto deriving = dyn_cast<DerivedAttributeOpInterface>(op);
      // Operations without the interface get a null dictionary, so the one check below covers both
      // them and those that could not materialize their attributes.
      DictionaryAttr derived = deriving ? deriving.materializeDerivedAttributes() : DictionaryAttr();
      if (!derived)
        return;
      for (const NamedAttribute &attribute : derived.getValue())
        op->emitRemark() << attribute.getName().getValue() << " = " << attribute.getValue();
    });
  }
};

const test::PatternsTestPass<TestDerivedAttributeDriver> registration;

}  // namespace
