/*
 * Describes operations that mix single values with groups of varying size, first for operands and
 * then for results, followed by constraints on tensor ranks, tuples and attributes. How a group
 * finds its values depends on what stands beside it: a lone group takes what the single values
 * leave, two groups share that equally, and segment sizes are needed where they may differ.
 * Changing one operand from single to variadic therefore changes how the others are found.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  // Groups of any size among others. Without sizes of their own, all of an operation are equally large.
  op("MixedNormalVariadicOperandOp", "mixed_normal_variadic_operand")
      .operand("input1", variadic(tensorOf(AnyType)))
      .operand("input2", tensorOf(AnyType))
      .operand("input3", variadic(tensorOf(AnyType)));
  op("MixedVOperandInOutI32Op", "mixed_variadic_in_out_i32").operand("input", I32).result("output", I32);
  // One operand is single, so the rest is halved: five operands give two for input1, one for
  // input2 and two for input3. Four operands cannot be split, as three are left for two equal
  // groups.
  for (std::string number : {"1", "2"})
    op("MixedVOperandOp" + number, "mixed_variadic_in" + number)
        .operand("input1", variadic(I32))
        .operand("input2", F32)
        .operand("input3", variadic(I32));
  // With seven operands, input1 takes one and the other two groups get three each.
  op("MixedVOperandOp3", "mixed_variadic_in3")
      .operand("input1", I32)
      .operand("input2", variadic(I32))
      .operand("input3", variadic(I32))
      .attribute("count", I32Attr)
      .result("", I32);
  // The only group here takes whatever is left beside input2, so its size may be odd or even and
  // no segment sizes are needed.
  op("MixedVOperandOp4", "mixed_variadic_in4")
      .operand("input1", variadic(I32))
      .operand("input2", I32)
      .attribute("attr1", I32Attr);
  op("MixedVOperandOp5", "mixed_variadic_in5")
      .operand("input1", I32)
      .operand("input2", I32)
      .operand("input3", I32)
      .attribute("attr1", I32Attr)
      .attribute("pattern_name", StringAttr);
  // Nothing single stands between the groups and both hold I32, so the border is simply the
  // middle: six operands give three and three.
  op("MixedVOperandOp6", "mixed_variadic_in6")
      .operand("input1", variadic(I32))
      .operand("input2", variadic(I32))
      .attribute("attr1", I32Attr);
  // An optional operand is a group of zero or one. Equal sizes would hold input1 to at most one
  // value, so the segment sizes are recorded and 3 and 0 or 3 and 1 become possible.
  op("MixedVOperandOp7", "mixed_variadic_optional_in7")
      .operand("input1", variadic(I32))
      .operand("input2", optional(I32))
      .attribute("attr1", I32Attr)
      .traits(AttrSizedOperandSegments);

  // The same for results.
  op("MixedNormalVariadicResults", "mixed_normal_variadic_result")
      .result("output1", variadic(tensorOf(AnyType)))
      .result("output2", tensorOf(AnyType))
      .result("output3", variadic(tensorOf(AnyType)));
  for (std::string number : {"1", "2"})
    op("MixedVResultOp" + number, "mixed_variadic_out" + number)
        .result("output1", variadic(I32))
        .result("output2", F32)
        .result("output3", variadic(I32));
  // The builder adds one type and then the same group twice, which keeps both groups equal: a
  // count of 2 gives 1 + 2 + 2 = 5 results. A negative count is raised to 0 before the cast, as it
  // would otherwise turn into a huge size, and leaves one result.
  op("MixedVResultOp3", "mixed_variadic_out3")
      .attribute("count", I32Attr)
      .result("output1", I32)
      .result("output2", variadic(I32))
      .result("output3", variadic(I32))
      .builder(
          "pyxo::IntegerAttr count",
          "Type type = builder.getI32Type();\n"
          "state.addTypes(type);\n"
          "dosk::SmallVector<Type> group(static_cast<size_t>(std::max<int64_t>(count.getInt(), 0)), type);\n"
          "state.addTypes(group);\n"
          "state.addTypes(group);\n"
          "state.addAttribute(\"count\", count);");

  // Ranks of tensors and elements of tuples.
  op("MultiTensorRankOf", "multi_tensor_rank_of")
      .operand("", tensorOfRank({0, 1}, anyTypeOf({I8, I32, F32})));
  // The list gives the rank, so these operands run from a tensor without dimensions to one with
  // four. The element type changes from F32 to I16 at rank 2.
  op("NDTensorOfOp", "nd_tensor_of")
      .operand("", tensorOfRank({0}, F32))
      .operand("", tensorOfRank({1}, F32))
      .operand("", tensorOfRank({2}, I16))
      .operand("", tensorOfRank({3}, I16))
      .operand("", tensorOfRank({4}, I16));
  // Tuples may stand inside tuples here, as long as the innermost elements are i32 or f32.
  op("NestedTupleOp", "nested_tuple_32_bit").result("", nestedTupleOf(anyTypeOf({I32, F32})));

  // The answer is constant, so the operation must not be moved to a place where it might run
  // although it would not have run before.
  op("NeverSpeculatableOp", "never_speculatable_op")
      .result("result", I32)
      .implements("ConditionallySpeculatable",
                  {{"getSpeculatability", "return Speculatability::NotSpeculatable;"}});
  // Zero is accepted and -1 is not, in both widths.
  op("NonNegIntAttrOp", "non_negative_int_attr")
      .attribute("i32attr", nonNegative(I32Attr))
      .attribute("i64attr", nonNegative(I64Attr));
  op("OneI32ResultOp", "one_i32_out").result("", I32);

  op("OneRegionOp", "one_region_op").region("body");
  // The region is not isolated, so its body may use the operands and other outer values directly.
  op("OneRegionWithOperandsOp", "one_region_with_operands_op")
      .operand("operands", variadic(AnyType))
      .region("body");
};
