#include "ops/Constraints.h"

using namespace generator;

const AttributeConstraint TestAttrParamsAttr =
    dialectAttr("test::TestAttrParamsAttr", "attributes/Parameters.h");

static const Definitions operations = [] {
  withBounds(op("TestWithBoundsOp", "with_bounds"))
      .result("fakeVal", IntegerOrIndexOrVectorOfThem)
      .implements("InferIntRangeInterface", {"inferResultRanges"})
      .noMemoryEffects()
      .verifier()
      .form("attr-dict `:` type(fakeVal)");
  op("TestValueWithBoundsOp", "value_with_bounds")
      .attribute("min", IndexAttr)
      .attribute("max", IndexAttr)
      .result("result", Index)
      .implements("ValueBoundsOpInterface", {"populateBoundsForIndexValue"})
      .form("attr-dict");

  op("TestVerifiersOp", "verifiers")
      .operand("input", I32)
      .region("region", RegionConstraint{"region with 1 blocks", 1})
      .traits(SingleBlock, NoTerminator, IsIsolatedFromAbove)
      .verifier()
      .regionVerifier();

  // What the conversion of types starts from, and what it may leave.
  op("TestTypeChangerOp", "type_changer").operand("operand", AnyType).result("result", AnyType);
  op("TestTypeConsumerOp", "type_consumer").operand("operand", AnyType);
  op("TestTypeProducerOp", "type_producer").result("result", AnyType);
  op("TestValidConsumerOp", "valid_consumer").operand("operand", AnyType);
  op("TestValidOp", "valid").operand("operands", variadic(AnyType)).traits(IsTerminator);
  op("TestValidProducerOp", "valid_producer").result("result", AnyType);

  // Their properties differ between versions of the dialect.
  op("TestVersionedOpA", "versionedA")
      .attribute("dims", AnyI64Attr)
      .attribute("modifier", BoolAttr)
      .ownPropertyBytecode();
  op("TestVersionedOpB", "versionedB").attribute("attribute", TestAttrParamsAttr);
  op("TestVersionedOpC", "versionedC")
      .attribute("attribute", anyAttrOf({TestAttrParamsAttr, I32ElementsAttr}));
};
