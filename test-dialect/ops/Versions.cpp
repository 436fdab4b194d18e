#include "test-dialect/ops/Constraints.h"

// Operations whose attributes changed between versions of the dialect. Older bytecode can still be read.

using namespace generator;

static const Definitions versions = [] {
  op("TestVersionedOpA", "versionedA")
      .attribute("dims", AnyI64Attr)
      .attribute("modifier", BoolAttr)
      .ownPropertyBytecode();
  const AttributeConstraint TestAttrParamsAttr = withoutSummary(dialectAttr("test::TestAttrParamsAttr"));
  op("TestVersionedOpB", "versionedB").attribute("attribute", TestAttrParamsAttr);
  op("TestVersionedOpC", "versionedC")
      .attribute("attribute", anyAttrOf({TestAttrParamsAttr, I32ElementsAttr}));
};
