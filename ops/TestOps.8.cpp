/*
 * Defines operations whose result types or shapes follow from their operands, operations with
 * enumeration properties, and operations whose operands and results must agree in element count,
 * element type, rank, shape or type. Two local lambdas make the common part of the last group, and
 * each caller chains the one rule that makes its operation special. All of it goes into one static
 * Definitions object.
 */
#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  const TypeConstraint Tensor = tensorOf(AnyType), RankedTensor = rankedTensorOf(AnyType),
                       Shaped = shapedOf(AnyType);

  // Result types and sizes that follow from operands.
  op("OpWithRefineTypeInterfaceOp", "op_with_refine_type_if")
      .operand("operand1", Tensor)
      .operand("operand2", Tensor)
      .result("result", Tensor)
      .implements("InferTypeOpInterface", {"inferReturnTypes", "refineReturnTypes"});
  op("OpWithResultShapeInterfaceOp", "op_with_result_shape_interface")
      .operand("operand1", RankedTensor)
      .operand("operand2", RankedTensor)
      .result("result1", RankedTensor)
      .result("result2", RankedTensor)
      .implements("InferShapedTypeOpInterface", {"reifyReturnTypeShapes"});
  op("OpWithShapedTypeInferTypeAdaptorInterfaceOp", "op_with_shaped_type_infer_type_adaptor_if")
      .operand("operand1", Tensor)
      .operand("operand2", Tensor)
      .result("result", Tensor)
      .implements("InferTypeOpInterface")
      .implements("InferShapedTypeOpInterface", {"reifyReturnTypeShapes"})
      .traits(InferShapedTypeOpAdaptor, InferTensorType);
  // Lists inferReturnTypeComponents, unlike the operation above, which has the trait
  // InferShapedTypeOpAdaptor in its place. Both list reifyReturnTypeShapes.
  op("OpWithShapedTypeInferTypeInterfaceOp", "op_with_shaped_type_infer_type_if")
      .operand("operand1", Tensor)
      .operand("operand2", Tensor)
      .result("result", Tensor)
      .implements("InferTypeOpInterface")
      .implements("InferShapedTypeOpInterface", {"inferReturnTypeComponents", "reifyReturnTypeShapes"})
      .traits(InferTensorType);

  // Enumerations as properties.
  op("OpWithSimpleEnum16Prop", "op_with_simple_enum_16_prop")
      .property("value", enumProperty("test::SimpleEnum16", "allowed i16 cases: 65534, 65535",
                                      "attributes/Enumerations.h"))
      .form("value attr-dict");
  op("OpWithSimpleEnum8Prop", "op_with_simple_enum_8_prop")
      .property("value",
                enumProperty("test::SimpleEnum8", "allowed i8 cases: 254, 255", "attributes/Enumerations.h"))
      .form("value attr-dict");
  const PropertyConstraint bits = TestBitEnumProp.withDefault("test::TestBitEnum::Read");
  // The colon and the empty parentheses are literals outside the optional group, so they end the
  // text whether value2 is written or not.
  op("OpWithTestBitEnum", "op_with_bit_enum_prop")
      .property("value1", bits)
      .property("value2", bits)
      .form("value1 (value2^)? attr-dict `:` `(` `)`");

  // Types that must have something in common.
  op("OperandAndResultHaveSameElementCountAnyType", "operand_and_result_have_same_element_count_any_type")
      .operand("x", AnyType)
      .result("res", AnyType)
      .sameElementCounts({"x", "res"});
  // The explicit return type is needed: a deduced one would drop the reference, and the rules
  // chained by the callers would then go to a copy. With "ElementCount" and "element_count" this
  // defines OperandZeroAndResultHaveSameElementCount as
  // operand0_and_result_have_same_element_count.
  auto operandZeroAndResult = [](const std::string &what, const std::string &mnemonic,
                                 const TypeConstraint &type) -> OperationDefinition & {
    return op("OperandZeroAndResultHaveSame" + what, "operand0_and_result_have_same_" + mnemonic)
        .operand("x", type)
        .operand("y", type)
        .result("res", type);
  };
  // Each rule names only x and res, so y may differ from both. Counts, ranks and shapes ask for
  // Shaped types, while the comparisons of element types and whole types take any.
  operandZeroAndResult("ElementCount", "element_count", Shaped).sameElementCounts({"x", "res"});
  operandZeroAndResult("ElementType", "element_type", AnyType).sameElementTypes({"x", "res"});
  operandZeroAndResult("Rank", "rank", Shaped).sameRanks({"x", "res"});
  operandZeroAndResult("Shape", "shape", Shaped).sameShapes({"x", "res"});
  operandZeroAndResult("Type", "type", AnyType).sameTypes({"x", "res"});

  auto operands = [](const std::string &what, const std::string &mnemonic,
                     const TypeConstraint &type) -> OperationDefinition & {
    return op("OperandsHaveSame" + what, "operands_have_same_" + mnemonic)
        .operand("x", type)
        .operand("y", type);
  };
  operands("ElementType", "element_type", AnyType).sameElementTypes({"x", "y"});
  operands("Rank", "rank", Shaped).sameRanks({"x", "y"});
  operands("Type", "type", AnyType).sameTypes({"x", "y"});
  // The trait covers both operands and the result at once, so no list of names is given.
  op("OperandsAndResultHaveSameRank", "operands_and_result_have_same_rank")
      .operand("x", Shaped)
      .operand("y", Shaped)
      .result("res", Shaped)
      .traits(SameOperandsAndResultRank);
  // An operand of type tensor<2x3x4xf32> has rank 3, so the result needs three elements in all:
  // tensor<3xi32> fits, and so does tensor<1x3xi32>. An operand of rank 0 needs a result without
  // elements, such as tensor<0xi32>. The static_cast makes the unsigned size() a signed number for
  // the comparison.
  op("OperandRankEqualsResultSize", "operand_rank_equals_result_size")
      .operand("operand", Shaped)
      .result("result", Shaped)
      .predicate("operand rank equals result size",
                 "static_cast<int64_t>(cast<ShapedType>(op.getOperand().getType()).getShape().size()) == "
                 "ShapedType::getNumElements(cast<ShapedType>(op.getResult().getType()).getShape())");

  // The group after the colon is the alternative: if attr is absent, the keyword bar stands where
  // the custom text would have been.
  op("OptionalCustomAttrOp", "optional_custom_attr")
      .attribute("attr", optional(I1Attr))
      .form("attr-dict (custom OptionalCustomParser(attr)^)? : (`bar`)");

  op("OpX", "op_x").operand("input", AnyInteger).result("output", AnyInteger);
};
