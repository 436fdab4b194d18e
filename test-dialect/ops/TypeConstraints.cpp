/*
 * Describes operations with few or no traits, so that each one exercises a constraint on the type
 * of a single operand or result. Constraints are built by nesting: a container constraint takes
 * the one for its elements.
 */
#include "test-dialect/ops/Constraints.h"

// Constraints on the types of operands and results.

using namespace generator;

static const Definitions typeConstraints = [] {
  op("IntTypesOp", "int_types")
      .result("any_i16", integerOfWidth(16))
      .result("si32", SI32)
      .result("ui64", UI64)
      .result("any_int", AnyInteger);
  op("ComplexOp", "complex_f64").result("", ComplexOfF64);
  op("SignlessLikeVariadic", "signless_like_variadic").operand("x", variadic(SignlessIntegerLike));
  op("ResultTypeWithTraitOp", "result_type_with_trait").result("", AnyType).verifier();

  // Tuples.
  op("MakeTupleOp", "make_tuple").operand("inputs", variadic(AnyType)).result("", tupleOf(AnyType));
  op("GetTupleElementOp", "get_tuple_element")
      .operand("tuple", tupleOf(AnyType))
      .attribute("index", I32Attr)
      .result("result", AnyType);
  // Elements must be i32 or f32 themselves, so `tuple<i32, tuple<f32>>` is refused here.
  op("TupleOp", "tuple_32_bit").result("", tupleOf(anyTypeOf({I32, F32})));
  // Accepts tuples at any depth, as in `tuple<i32, tuple<f32>>`; only the innermost elements must
  // be i32 or f32.
  op("NestedTupleOp", "nested_tuple_32_bit").result("", nestedTupleOf(anyTypeOf({I32, F32})));

  // Tensors and memrefs, by rank and element type.
  op("ComplexTensorOp", "complex_f64_tensor").result("", tensorOf(ComplexOfF64));
  op("RankedTensorOp", "ranked_tensor_op").operand("tensor", rankedTensorOf(AnyType));
  // `tensor<4xi8>` fits, `tensor<2x2xi8>` does not.
  op("MultiTensorRankOf", "multi_tensor_rank_of")
      .operand("", tensorOfRank({0, 1}, anyTypeOf({I8, I32, F32})));
  // One operand for each rank from 0 to 4; from rank 2 on, the element type is i16 instead of f32.
  op("NDTensorOfOp", "nd_tensor_of")
      .operand("", tensorOfRank({0}, F32))
      .operand("", tensorOfRank({1}, F32))
      .operand("", tensorOfRank({2}, I16))
      .operand("", tensorOfRank({3}, I16))
      .operand("", tensorOfRank({4}, I16));
  op("RankLessThan2I8F32MemRefOp", "rank_less_than_2_I8_F32_memref")
      .result("memref", memrefOfRank({0, 1}, anyTypeOf({I8, F32})));
  op("TakesStaticMemRefOp", "takes_static_memref").operand("x", staticMemrefOf(AnyType));
};
