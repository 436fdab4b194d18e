#include "test-dialect/patterns/Passes.h"

namespace test {

// `registerTestTraitFolder` is defined in TestTraitFolder.cpp, and so on.
void registerTestTraitFolder();
void registerTestReturnTypeDriver();
void registerTestDerivedAttributeDriver();
void registerTestGreedyPatternDriver();
void registerTestStrictPatternDriver();
void registerTestWalkPatternDriver();
void registerTestLegalizePatternDriver();
void registerTestRemappedValue();
void registerTestUnknownRootOpDriver();
void registerTestTypeConversionDriver();
void registerTestTargetMaterializationWithNoUses();
void registerTestRewriteDynamicOpDriver();
void registerTestMergeBlocksPatternDriver();
void registerTestSelectiveReplacementPatternDriver();
void registerTestFoldTypeConvertingOp();

void registerPatternsTestPass() {
  registerTestReturnTypeDriver();
  registerTestDerivedAttributeDriver();
  registerTestGreedyPatternDriver();
  registerTestStrictPatternDriver();
  registerTestWalkPatternDriver();
  registerTestLegalizePatternDriver();
  registerTestRemappedValue();
  registerTestUnknownRootOpDriver();
  registerTestTypeConversionDriver();
  registerTestTargetMaterializationWithNoUses();
  registerTestRewriteDynamicOpDriver();
  registerTestMergeBlocksPatternDriver();
  registerTestSelectiveReplacementPatternDriver();
  registerTestFoldTypeConvertingOp();
}

}  // namespace test

void pyxo::registerTestTraitsPass() { test::registerTestTraitFolder(); }
