/*
 * Describes operations whose verification compares types with each other. Three ways are used: a
 * trait that covers all operands or results, a list of names such as `sameTypes` that picks out
 * some of them, and a C++ expression over `op`. Small lambdas create operations of the same form
 * and return the definition, to which the caller adds the relation. The type constraints are
 * separate from the relation, and both must hold.
 */
#include "test-dialect/ops/Constraints.h"

// Operands and results whose types must be equal, or have the same element type, shape, rank or number of
// elements.

using namespace generator;

static const Definitions typeRelations = [] {
  // Relations between all operands and results, required by a trait.
  auto sameOfAll = [](std::string className, std::string name,
                      const TypeConstraint &type) -> OperationDefinition & {
    // The return type is spelled out because a deduced one would drop the reference, and the trait
    // added by the caller would go to a copy.
    return op(std::move(className), std::move(name)).operand("", variadic(type)).result("", variadic(type));
  };
  // Shapes may differ: `tensor<2xf32>` goes with `tensor<3x4xf32>`, but not with `tensor<2xi32>`.
  sameOfAll("SameOperandAndResultElementTypeOp", "same_operand_and_result_element_type", AnyType)
      .traits(SameOperandsAndResultElementType);
  // The operands must be shaped, as there is no shape to compare otherwise. Element types may
  // differ.
  sameOfAll("SameOperandAndResultShapeOp", "same_operand_and_result_shape", shapedOf(AnyType))
      .traits(SameOperandsAndResultShape);
  sameOfAll("SameOperandAndResultTypeOp", "same_operand_and_result_type", AnyType)
      .traits(SameOperandsAndResultType);
  // Compares the two operands only; the result may have another element type.
  op("SameOperandElementTypeOp", "same_operand_element_type")
      .operand("", AnyType)
      .operand("", AnyType)
      .result("", AnyType)
      .traits(SameOperandsElementType);
  op("SameOperandShapeOp", "same_operand_shape")
      .operand("", variadic(shapedOf(AnyType)))
      .traits(SameOperandsShape);
  // Needs no inference method: the trait already fixes the result type as that of the operand.
  op("SameOperandsResultType", "same_operand_result_type")
      .operand("", tensorOf(AnyType))
      .result("", tensorOf(AnyType))
      .traits(SameOperandsAndResultType)
      .implements("InferTypeOpInterface");
  // The group may have any length, but the trait needs at least one operand to compare with the
  // result.
  op("VariadicWithSameOperandsResult", "variadic_with_same_operand_results")
      .operand("", variadic(AnySignlessInteger))
      .result("", AnySignlessInteger)
      .traits(SameOperandsAndResultType);
  const TypeConstraint Shaped = shapedOf(AnyType);
  // Ranks are compared, not sizes: `tensor<2x3xf32>` and `tensor<4x5xf32>` agree.
  op("OperandsAndResultHaveSameRank", "operands_and_result_have_same_rank")
      .operand("x", Shaped)
      .operand("y", Shaped)
      .result("res", Shaped)
      .traits(SameOperandsAndResultRank);
  // Operands of shapes 4x1 and 1x3 broadcast to 4x3, which the result shape must be compatible
  // with.
  op("BroadcastableOp", "broadcastable")
      .operand("", variadic(tensorOf(AnyType)))
      .result("", tensorOf(AnyType))
      .traits(ResultsBroadcastableShape);
  // The four traits belong together: only with all of them does the operation count as mappable
  // between scalars, vectors and tensors.
  op("ElementwiseMappableOp", "elementwise_mappable")
      .operand("", variadic(AnyType))
      .result("", variadic(AnyType))
      .traits(Elementwise, Scalarizable, Vectorizable, Tensorizable);
  // Only the shape is shared, as in `tensor<2x3xf32>` to `tensor<2x3xi1>`. The text therefore
  // gives the full function type.
  op("LessThanOp", "less_than")
      .operand("lhs", rankedTensorOf(F32))
      .operand("rhs", rankedTensorOf(F32))
      .result("", rankedTensorOf(I1))
      .traits(SameOperandsAndResultShape)
      .form("lhs `,` rhs attr-dict `:` function-type(operands, results)");
  op("SignOp", "sign")
      .operand("operand", rankedTensorOf(F32))
      .result("", rankedTensorOf(SI32))
      .traits(SameOperandsAndResultShape)
      .form("operand attr-dict `:` function-type(operands, results)");

  // Relations between some operands and results, which the definition names.
  auto twoToOne = [](std::string className, std::string name,
                     const TypeConstraint &type) -> OperationDefinition & {
    // Operand `y` stays outside the relations added below, so it can have any type that `type`
    // allows.
    return op(std::move(className), std::move(name))
        .operand("x", type)
        .operand("y", type)
        .result("res", type);
  };
  twoToOne("OperandZeroAndResultHaveSameType", "operand0_and_result_have_same_type", AnyType)
      .sameTypes({"x", "res"});
  twoToOne("OperandZeroAndResultHaveSameElementType", "operand0_and_result_have_same_element_type", AnyType)
      .sameElementTypes({"x", "res"});
  // `tensor<2x3xf32>` and `tensor<2x3xi8>` agree for `x` and `res`.
  twoToOne("OperandZeroAndResultHaveSameShape", "operand0_and_result_have_same_shape", Shaped)
      .sameShapes({"x", "res"});
  twoToOne("OperandZeroAndResultHaveSameRank", "operand0_and_result_have_same_rank", Shaped)
      .sameRanks({"x", "res"});
  // The shapes may differ as long as their products agree: 2x6 and 3x4 both have 12 elements.
  twoToOne("OperandZeroAndResultHaveSameElementCount", "operand0_and_result_have_same_element_count", Shaped)
      .sameElementCounts({"x", "res"});
  op("OperandAndResultHaveSameElementCountAnyType", "operand_and_result_have_same_element_count_any_type")
      .operand("x", AnyType)
      .result("res", AnyType)
      .sameElementCounts({"x", "res"});
  auto twoOperands = [](std::string className, std::string name,
                        const TypeConstraint &type) -> OperationDefinition & {
    // Has no result, so the names given to a relation can only be `x` and `y`.
    return op(std::move(className), std::move(name)).operand("x", type).operand("y", type);
  };
  twoOperands("OperandsHaveSameType", "operands_have_same_type", AnyType).sameTypes({"x", "y"});
  twoOperands("OperandsHaveSameElementType", "operands_have_same_element_type", AnyType)
      .sameElementTypes({"x", "y"});
  twoOperands("OperandsHaveSameRank", "operands_have_same_rank", Shaped).sameRanks({"x", "y"});
  // The names in a relation can also be those of attributes. For `10 : i32` the result must be
  // i32.
  op("ResultHasSameTypeAsAttr", "result_has_same_type_as_attr")
      .attribute("attr", TypedAttr)
      .result("result", AnyType)
      .sameTypes({"attr", "result"})
      .form("attr `->` type(result) attr-dict");

  // Relations that are written as C++ expressions.
  op("ArgAndResHaveFixedElementTypesOp", "arg_and_res_have_fixed_element_types")
      .operand("x", shapedOf(AnyType))
      .operand("y", shapedOf(AnyType))
      .result("res", shapedOf(AnyType))
      .predicate("fixed type combination",
                 "getElementTypeOrSelf(op.getX()).isSignlessInteger(32) && "
                 "getElementTypeOrSelf(op.getY()).isF32()")
      .predicate("'res' is 16-bit signless integer",
                 "getElementTypeOrSelf(op.getRes()).isSignlessInteger(16)");
  // The left side counts dimensions, the right side multiplies them: an operand of shape 2x3x4 has
  // rank 3, so a result of shape 3 or 1x3 fits. The cast makes both sides signed 64-bit integers.
  op("OperandRankEqualsResultSize", "operand_rank_equals_result_size")
      .operand("operand", Shaped)
      .result("result", Shaped)
      .predicate("operand rank equals result size",
                 "static_cast<int64_t>(cast<ShapedType>(op.getOperand().getType()).getShape().size()) == "
                 "ShapedType::getNumElements(cast<ShapedType>(op.getResult().getType()).getShape())");
  // An implication written as "not first, or second". With `x` none and `y` i32 it is false; with
  // `x` i32 it holds for every `y`.
  op("IfFirstOperandIsNoneThenSoIsSecond", "if_first_operand_is_none_then_so_is_second")
      .operand("x", AnyType)
      .operand("y", AnyType)
      .predicate("has either both none type operands or first is not none",
                 "!isa<NoneType>(op.getX().getType()) || isa<NoneType>(op.getY().getType())");
};
