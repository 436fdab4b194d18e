/*
 * Describes operations that split their flat list of operands or results into named groups. With
 * at most one variable group, its size is what the fixed ones leave over. With several, either all
 * of them have equal size or a segment trait stores each size. The later operations come in
 * variants with different group orders and sizes, between which patterns can move values.
 */
#include "test-dialect/ops/Constraints.h"

// Groups of operands and results. Their sizes follow from the total number of values, or are stored.

using namespace generator;

static const Definitions valueGroups = [] {
  // Without stored sizes, all variadic groups of an operation have the same size.
  op("MixedNormalVariadicOperandOp", "mixed_normal_variadic_operand")
      .operand("input1", variadic(tensorOf(AnyType)))
      .operand("input2", tensorOf(AnyType))
      .operand("input3", variadic(tensorOf(AnyType)));
  // One result is fixed and the rest is halved: five results give groups of 2, 1 and 2. The total
  // must therefore be odd.
  op("MixedNormalVariadicResults", "mixed_normal_variadic_result")
      .result("output1", variadic(tensorOf(AnyType)))
      .result("output2", tensorOf(AnyType))
      .result("output3", variadic(tensorOf(AnyType)));

  // Stored sizes allow unequal groups. With 2, 0, 1 and 3, `a` has operands 0 and 1, `b` is empty,
  // `c` is operand 2 and `d` has operands 3 to 5. The size of `c` is always 1.
  op("AttrSizedOperandOp", "attr_sized_operands")
      .operand("a", variadic(I32))
      .operand("b", variadic(I32))
      .operand("c", I32)
      .operand("d", variadic(I32))
      .traits(AttrSizedOperandSegments);
  op("AttrSizedResultOp", "attr_sized_results")
      .result("a", variadic(I32))
      .result("b", variadic(I32))
      .result("c", I32)
      .result("d", variadic(I32))
      .traits(AttrSizedResultSegments);
  // An optional result is a group of size 0 or 1, so it needs a stored size next to the variadic
  // one.
  op("AttrSizedResultCompileTestOp", "attr_sized_results_compile_test")
      .result("a", variadic(I32))
      .result("b", I32)
      .result("c", optional(I32))
      .traits(AttrSizedResultSegments);
  // Operands and results store their sizes separately. The `:` literals keep neighbouring lists
  // apart, so that each can be counted. Operand types are missing from the text because I64 fixes
  // them, while the type lists show how many results there are.
  op("TestOpWithVariadicSegmentProperties", "variadic_segment_prop")
      .operand("a1", variadic(I64))
      .operand("a2", variadic(I64))
      .result("b1", variadic(I64))
      .result("b2", variadic(I64))
      .traits(AttrSizedOperandSegments, AttrSizedResultSegments)
      .form("a1 `:` a2 `:` type(b1) `:` type(b2) prop-dict attr-dict `end`");

  // Operations whose groups are rearranged by patterns.
  auto group = [](std::string className, std::string name) {
    // Returns nothing, so callers cannot add to the definition.
    op(std::move(className), std::move(name))
        .operand("inputs", variadic(I32))
        .result("outputs", variadic(I32));
  };
  group("OneVResOneVOperandOp1", "one_variadic_out_one_variadic_in1");
  group("OneVResOneVOperandOp2", "one_variadic_out_one_variadic_in2");
  auto groupsAroundOperand = [](std::string className, std::string name) {
    op(std::move(className), std::move(name))
        .operand("input1", variadic(I32))
        .operand("input2", F32)
        .operand("input3", variadic(I32));
  };
  groupsAroundOperand("MixedVOperandOp1", "mixed_variadic_in1");
  groupsAroundOperand("MixedVOperandOp2", "mixed_variadic_in2");
  // The two groups are equal in size: five operands give 1, 2 and 2.
  op("MixedVOperandOp3", "mixed_variadic_in3")
      .operand("input1", I32)
      .operand("input2", variadic(I32))
      .operand("input3", variadic(I32))
      .attribute("count", I32Attr)
      .result("", I32);
  // With a single variadic group no size is stored: `input2` is the last operand and `input1`
  // everything before it.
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
  // The operands are halved, so their number must be even.
  op("MixedVOperandOp6", "mixed_variadic_in6")
      .operand("input1", variadic(I32))
      .operand("input2", variadic(I32))
      .attribute("attr1", I32Attr);
  // Without stored sizes, `input1` would have to be as short as the optional `input2`, that is at
  // most one value.
  op("MixedVOperandOp7", "mixed_variadic_optional_in7")
      .operand("input1", variadic(I32))
      .operand("input2", optional(I32))
      .attribute("attr1", I32Attr)
      .traits(AttrSizedOperandSegments);
  op("MixedVOperandInOutI32Op", "mixed_variadic_in_out_i32").operand("input", I32).result("output", I32);
  auto groupsAroundResult = [](std::string className, std::string name) {
    op(std::move(className), std::move(name))
        .result("output1", variadic(I32))
        .result("output2", F32)
        .result("output3", variadic(I32));
  };
  groupsAroundResult("MixedVResultOp1", "mixed_variadic_out1");
  groupsAroundResult("MixedVResultOp2", "mixed_variadic_out2");
  // The builder receives no result types, only `count`. Whatever number of results it creates must
  // be odd, since `output2` and `output3` have equal size.
  op("MixedVResultOp3", "mixed_variadic_out3")
      .attribute("count", I32Attr)
      .result("output1", I32)
      .result("output2", variadic(I32))
      .result("output3", variadic(I32))
      .builder("pyxo::IntegerAttr count");
  op("TestVariadicRewriteSrcOp", "variadic_rewrite_src_op")
      .operand("arg", variadic(AnyType))
      .operand("brg", AnyType)
      .operand("crg", variadic(AnyType))
      .traits(AttrSizedOperandSegments);
  // Holds the same groups as the source above in another order, so a rewrite must reorder the
  // stored sizes too: 2, 1, 3 for `arg`, `brg`, `crg` becomes 1, 3, 2.
  op("TestVariadicRewriteDstOp", "variadic_rewrite_dst_op")
      .operand("brg", AnyType)
      .operand("crg", variadic(AnyType))
      .operand("arg", variadic(AnyType))
      .traits(AttrSizedOperandSegments);
};
