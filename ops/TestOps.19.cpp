/*
 * Describes operations about tiling, typed attributes, variadic regions and tensors whose shapes
 * cannot be fully worked out. Several interface methods simply report failure or return something
 * empty, which makes these operations useful for following the path where a question gets no
 * answer. The last group is built by a local lambda from one matrix type and a varying list of
 * methods, so its members differ in nothing but which shape questions they answer.
 */
#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  // The block count and the predicate together demand one block with exactly one argument. No form
  // string is given, since ownText leaves parsing and printing to code written by hand.
  withBounds(op("TestWithBoundsRegionOp", "with_bounds_region"))
      .region("region", RegionConstraint{"region with 1 blocks", 1})
      .traits(SingleBlock, NoTerminator)
      .implements("InferIntRangeInterface", {"inferResultRanges"})
      .predicate("region has one argument", "op.getRegion().getNumArguments() == 1")
      .ownText();
  op("TestWithoutBoundsOp", "without_bounds")
      .result("fakeVal", IntegerOrIndexOrVectorOfThem)
      .implements("InferIntRangeInterface", {"inferResultRangesFromOptional"})
      .noMemoryEffects()
      .form("attr-dict `:` type(fakeVal)");

  // The string in after names a class, so renaming TestWithoutBoundsOp means changing it here too.
  // Domain and iterator types are empty and both tiling calls fail, so code that asks for a tiled
  // version must cope with getting none.
  op("TilingNoDpsOp", "tiling_no_dps_op")
      .after("TestWithoutBoundsOp")
      .operand("lhs", rankedTensorOf(AnyType))
      .operand("rhs", rankedTensorOf(AnyType))
      .result("result", rankedTensorOf(AnyType))
      .pure()
      .implements("TilingInterface", {{"getIterationDomain", "return {};"},
                                      {"getLoopIteratorTypes", "return {};"},
                                      {"getTiledImplementation", "return dosk::failure();"},
                                      {"getResultTilePosition", "return dosk::failure();"}});

  // The second and third results have the same type, so only their position tells them apart.
  op("ThreeResultOp", "three_result")
      .attribute("kind", MultiResultOpEnumAttr)
      .result("result1", I32)
      .result("result2", F32)
      .result("result3", F32);
  op("TwoResultOp", "two_result")
      .attribute("kind", MultiResultOpEnumAttr)
      .result("result1", I32)
      .result("result2", F32);
  op("TupleOp", "tuple_32_bit").result("", tupleOf(anyTypeOf({I32, F32})));
  op("TwoRegionOp", "two_region_op").region().region();
  op("TwoToOne", "two_to_one").operand("", AnyInteger).operand("", AnyInteger).result("", AnyInteger);

  // Types in attributes.
  op("TypeArrayAttrOp", "type_array_attr").attribute("attr", TypeArrayAttr);
  // The default is C++ source in a string. It stands for an empty array when the attribute is left
  // out.
  op("TypeArrayAttrWithDefaultOp", "type_array_attr_with_default")
      .attribute("attr", TypeArrayAttr.withDefault("builder.getArrayAttr({})"));
  op("TypeAttrOfOp", "type_attr_of").attribute("type", typeAttrOf(I64)).form("attr-dict type");

  // No method is listed for RegionKindInterface because the HasOnlyGraphRegion trait supplies the
  // answer. Removing the trait would leave the interface without one.
  op("VariadicNoTerminatorOp", "variadic_no_terminator_op")
      .regions("my_regions", RegionConstraint{"region with 1 blocks", 1})
      .traits(NoTerminator, SingleBlock)
      .implements("RegionKindInterface")
      .traits(HasOnlyGraphRegion)
      .form("attr-dict `:` my_regions");
  // The result is declared variadic, yet inference settles on one 16-bit integer however many
  // regions there are. Using assign replaces what the list held before instead of adding to it.
  op("VariadicRegionInferredTypesOp", "variadic_region_inferred")
      .result("result", variadic(AnyType))
      .regions("regions")
      .implements("InferTypeOpInterface", {{"inferReturnTypes",
                                            "types.assign({IntegerType::get(context, 16)});\n"
                                            "return dosk::success();"}});
  // The trait makes the types equal throughout: two i32 operands need an i32 result, and mixing
  // i32 with i64 is rejected.
  op("VariadicWithSameOperandsResult", "variadic_with_same_operand_results")
      .operand("", variadic(AnySignlessInteger))
      .result("", AnySignlessInteger)
      .traits(SameOperandsAndResultType);

  // Attributes whose own type matters.
  const AttributeConstraint IntegerStringAttr = stringAttrOf(AnyInteger);
  // The type is written first and passed by ref, so the custom directive already knows it when it
  // handles attr and need not have it repeated.
  op("TypedAttrOp", "typed_attr")
      .attribute("type", TypeAttr)
      .attribute("attr", AnyAttr)
      .form("attr-dict type `=` custom AttrElideType(ref(type), attr)");
  // Either a string attribute whose own type is an integer, or a 64-bit integer attribute. A
  // string without such a type fits neither choice.
  op("TypedStringAttrWithMixedTypeOp", "string_attr_with_mixed_type")
      .attribute("attr", anyAttrOf({IntegerStringAttr, I64Attr}))
      .form("attr attr-dict");
  op("TypedStringAttrWithTypeOp", "string_attr_with_type")
      .attribute("attr", IntegerStringAttr)
      .form("attr attr-dict");

  // Matrices that tell their first size only.
  auto unreifiable = [](const std::string &className, const std::string &mnemonic,
                        const std::vector<Method> &methods) {
    // The list holds allowed ranks, not sizes: {2} means two dimensions of whatever length.
    const TypeConstraint matrix = tensorOfRank({2}, AnyType);
    op(className, mnemonic)
        .operand("", matrix)
        .result("", matrix)
        .implements("ReifyRankedShapedTypeOpInterface", methods);
  };
  // Shared by the two operations that refuse the widest question, so that a caller has to move on
  // to a narrower one.
  const Method noShapes = {"reifyResultShapes", "return dosk::failure();"};
  unreifiable("UnreifiableResultShapesOp", "unreifiable_result_shapes", {"reifyResultShapes"});
  // The three definitions go from wide to narrow: shapes of all results, shape of one result, one
  // dimension of it. Here the first question fails and the second is answered by code written
  // elsewhere.
  unreifiable("UnreifiableResultShapeOp", "unreifiable_result_shape", {noShapes, "reifyShapeOfResult"});
  unreifiable("UnreifiableDimOfResultShapeOp", "unreifiable_dim_of_result_shape",
              {noShapes, {"reifyShapeOfResult", "return dosk::failure();"}, "reifyDimOfResult"});
};
