/*
 * Describes aliases of memory slots, operations with bounds, sources and targets for rewrites, and
 * operations whose stored properties depend on the dialect version. The aliases share one pair of
 * projection methods that read the element type they must reach from their arguments, so the same
 * bodies serve several result types. Most of the plain operations carry nothing but operand and
 * result types.
 */
#include "ops/Constraints.h"

using namespace generator;

// Shared by versionedB and versionedC, and defined ahead of the operations so that it is
// initialised before they use it.
const AttributeConstraint TestAttrParamsAttr =
    dialectAttr("test::TestAttrParamsAttr", "attributes/Parameters.h");

static const Definitions operations = [] {
  op("TestTokenRegionWithoutTraitOp", "token.region_without_trait").region();
  // The args group is optional in the form: with no operands, neither the colon nor the types are
  // printed. Its class name is also used as the implicit terminator of region_types_compat.
  op("TestTypesCompatYieldOp", "types_compat_yield")
      .operand("args", variadic(AnyType))
      .pure()
      .implements("RegionBranchTerminatorOpInterface")
      .traits(ReturnLike, IsTerminator)
      .form("(args^ `:` type(args))? attr-dict");

  op("TestTrackedValue", "tracked_value")
      .operand("value", AnyType)
      .attribute("name", StringAttr)
      .form("value `,` name attr-dict `:` type(value)");
  slotAlias("TestTransparentAlias", "transparent_alias", memrefOf(I32)).result("result", memrefOf(I32));
  // Reading casts from the slot to the alias type, writing casts back. The write needs just
  // aliasValue, unlike partial_alias, which also passes the reaching definition because it covers
  // part of the slot.
  const std::vector<Method> casts = {
      {"projectSlotValueToAliasValue", "return castIfNeeded(*this, alias.elementType, slotValue, builder);"},
      {"projectAliasValueToSlotValue", "return castIfNeeded(*this, slot.elementType, aliasValue, builder);"}};
  slotAlias("TestTransparentCastAlias", "transparent_cast_alias", memrefOf(anyTypeOf({I32, F32})), casts)
      .result("result", memrefOf(anyTypeOf({I32, F32})));
  // One I32 slot is seen through two results, signed and unsigned. The shared casts look at
  // alias.elementType, so they pick SI32 or UI32 according to the result in question.
  slotAlias("TestTransparentDualAlias", "transparent_dual_alias", memrefOf(I32), casts)
      .result("result_signed", memrefOf(SI32))
      .result("result_unsigned", memrefOf(UI32));

  op("TestVariadicRewriteSrcOp", "variadic_rewrite_src_op")
      .operand("arg", variadic(AnyType))
      .operand("brg", AnyType)
      .operand("crg", variadic(AnyType))
      .traits(AttrSizedOperandSegments);
  // The groups are those of the source in another order. Sizes of 2, 1 and 1 there become 1, 1 and
  // 2 here, so a rewrite must match them by name and not by position.
  op("TestVariadicRewriteDstOp", "variadic_rewrite_dst_op")
      .operand("brg", AnyType)
      .operand("crg", variadic(AnyType))
      .operand("arg", variadic(AnyType))
      .traits(AttrSizedOperandSegments);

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

  // Being isolated, the region cannot refer to input or other values from outside. NoTerminator
  // allows its single block to end with an ordinary operation.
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
  // Accepts either the parameters attribute or a list of 32-bit integers, where versionedB takes
  // the parameters attribute alone.
  op("TestVersionedOpC", "versionedC")
      .attribute("attribute", anyAttrOf({TestAttrParamsAttr, I32ElementsAttr}));
};
