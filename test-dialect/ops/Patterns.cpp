#include "test-dialect/ops/Constraints.h"

// Operations that the rules in patterns/TestPatterns.cpp match and create.

using namespace generator;

/// An operation with `operandCount` integer operands and one integer result, for patterns that match chains.
static OperationDefinition &chainLink(const std::string &className, const std::string &name,
                                      unsigned operandCount, const std::string &resultName = "",
                                      DefinitionLocation location = {}) {
  OperationDefinition &link = op(className, name, location);
  for (unsigned i = 0; i < operandCount; ++i)
    link.operand("", I32, location);
  return link.result(resultName, I32, location);
}

static const Definitions patterns = [] {
  chainLink("OpA", "op_a", 1).attribute("attr", I32Attr);
  chainLink("OpB", "op_b", 1).attribute("attr", I32Attr);
  chainLink("OpC", "op_c", 1);
  chainLink("OpD", "op_d", 1);
  chainLink("OpE", "op_e", 1);
  chainLink("OpF", "op_f", 1);
  chainLink("OpG", "op_g", 1);
  op("OpH", "op_h").operand("", I32);
  op("OpI", "op_i").operand("", I32);
  chainLink("OpJ", "op_j", 0);
  chainLink("OpK", "op_k", 0);
  chainLink("OpM", "op_m", 1).attribute("optional_attr", optional(I32Attr));
  chainLink("OpN", "op_n", 2);
  chainLink("OpO", "op_o", 1);
  chainLink("OpP", "op_p", 6);
  op("OpQ", "op_q").operand("", AnyType).operand("", AnyType).result("", AnyType);
  op("OpR", "op_r").operand("", AnyInteger).operand("", AnyInteger).result("", AnyInteger);
  op("OpS", "op_s").operand("", AnyInteger).attribute("value", AnyAttr).result("", AnyInteger);
  op("OpX", "op_x").operand("input", AnyInteger).result("output", AnyInteger);
  op("SourceOp", "source_op").operand("", AnyInteger).attribute("tag", AnyI32Attr).result("", AnyInteger);
  chainLink("OpCrashLong", "op_crash_long", 3);
  chainLink("OpCrashShort", "op_crash_short", 0);
  op("OpFuncRef", "op_funcref");

  // For patterns that replace operations with one to three results.
  op("OneResultOp1", "one_result1").attribute("kind", MultiResultOpEnumAttr).result("result1", F32);
  op("OneResultOp2", "one_result2").attribute("kind", MultiResultOpEnumAttr).result("result1", I32);
  op("OneResultOp3", "one_result3").operand("", F32).result("result1", I32);
  op("TwoResultOp", "two_result")
      .attribute("kind", MultiResultOpEnumAttr)
      .result("result1", I32)
      .result("result2", F32);
  op("AnotherTwoResultOp", "another_two_result")
      .attribute("kind", MultiResultOpEnumAttr)
      .result("result1", F32)
      .result("result2", F32);
  op("ThreeResultOp", "three_result")
      .attribute("kind", MultiResultOpEnumAttr)
      .result("result1", I32)
      .result("result2", F32)
      .result("result3", F32);
  op("AnotherThreeResultOp", "another_three_result")
      .attribute("kind", MultiResultOpEnumAttr)
      .result("result1", I32)
      .result("result2", F32)
      .result("result3", F32);
  op("OneToTwo", "one_to_two").operand("", AnyInteger).result("", AnyInteger).result("", AnyInteger);
  op("TwoToOne", "two_to_one").operand("", AnyInteger).operand("", AnyInteger).result("", AnyInteger);
  op("OneI32ResultOp", "one_i32_out").result("", I32);

  // Operations whose attributes are matched.
  auto array = [](std::string className, std::string name) {
    op(std::move(className), std::move(name)).attribute("attr", I64ArrayAttr).result("", I32);
  };
  array("OpAllAttrConstraint1", "all_attr_constraint_of1");
  array("OpAllAttrConstraint2", "all_attr_constraint_of2");
  auto attributes = [](std::string className, std::string name) {
    op(std::move(className), std::move(name))
        .attribute("required_attr", I32Attr)
        .attribute("optional_attr", optional(I32Attr))
        .attribute("default_valued_attr", I32Attr.withDefault("42"))
        .attribute("more_attr", I32Attr)
        .result("", I32);
  };
  attributes("OpAttrMatch1", "match_op_attribute1");
  attributes("OpAttrMatch2", "match_op_attribute2");
  op("OpAttrMatch3", "match_op_attribute3").attribute("attr", optional(UnitAttr)).result("", I32);
  op("OpAttrMatch4", "match_op_attribute4")
      .attribute("attr1", optional(UnitAttr))
      .attribute("attr2", optional(UnitAttr))
      .result("", I32);
  auto interleaved = [](std::string className, std::string name) {
    op(std::move(className), std::move(name))
        .operand("input1", I32)
        .attribute("attr1", I64Attr)
        .operand("input2", I32)
        .attribute("attr2", I64Attr);
  };
  interleaved("OpInterleavedOperandAttribute1", "interleaved_operand_attr1");
  interleaved("OpInterleavedOperandAttribute2", "interleaved_operand_attr2");
  op("TestPropPatternOp1", "prop_pattern_op_1")
      .property("tag", StringProp)
      .property("val", Int64Prop)
      .property("cond", BoolProp)
      .result("results", I32)
      .form("tag val cond attr-dict");
  op("TestPropPatternOp2", "prop_pattern_op_2")
      .operand("in", I32)
      .property("tag", StringProp)
      .form("in tag attr-dict");

  // Operations whose operands and attributes are passed to C++ functions of rules.
  chainLink("OpNativeCodeCall1", "native_code_call1", 2)
      .attribute("choice", BoolAttr)
      .attribute("attr1", I64Attr)
      .attribute("attr2", I64Attr);
  chainLink("OpNativeCodeCall2", "native_code_call2", 1).attribute("attr", I64ArrayAttr);
  chainLink("OpNativeCodeCall3", "native_code_call3", 1);
  op("OpNativeCodeCall4", "native_code_call4")
      .operand("input1", AnyType)
      .result("output1", I32)
      .result("output2", I32);
  auto twoToTwo = [](std::string className, std::string name) {
    op(std::move(className), std::move(name))
        .operand("input1", I32)
        .operand("input2", I32)
        .result("output1", I32)
        .result("output2", I32);
  };
  twoToTwo("OpNativeCodeCall5", "native_code_call5");
  twoToTwo("OpNativeCodeCall6", "native_code_call6");
  chainLink("OpNativeCodeCall7", "native_code_call7", 1);

  // For rules that reuse or ignore values, or match them in either order.
  chainLink("OpSymbolBindingA", "symbol_binding_a", 1).attribute("attr", I64Attr);
  chainLink("OpSymbolBindingB", "symbol_binding_b", 1);
  chainLink("OpSymbolBindingC", "symbol_binding_c", 1);
  chainLink("OpSymbolBindingD", "symbol_binding_d", 2).attribute("attr", I64Attr);
  op("OpSymbolBindingNoResult", "symbol_binding_no_result").operand("", I32);
  chainLink("TestEitherHelperOpA", "either_helper_op_a", 1);
  chainLink("TestEitherHelperOpB", "either_helper_op_b", 1);
  op("TestEitherOpA", "either_op_a")
      .operand("", AnyInteger)
      .operand("", AnyInteger)
      .operand("", AnyInteger)
      .result("", I32);
  op("TestEitherOpB", "either_op_b").operand("", AnyInteger).operand("", AnyInteger).result("", I32);
  op("TestEitherOpC", "either_op_c")
      .attribute("attr", AnyI32Attr)
      .operand("", AnyInteger)
      .operand("", AnyInteger)
      .result("", I32);
  op("TestIgnoreArgMatchSrcOp", "ignore_arg_match_src")
      .operand("a", AnyType)
      .operand("b", AnyType)
      .operand("c", AnyType)
      .attribute("d", AnyAttr)
      .attribute("e", AnyAttr)
      .attribute("f", AnyAttr);
  op("TestIgnoreArgMatchDstOp", "ignore_arg_match_dst").operand("b", AnyType).attribute("f", AnyAttr);

  // Commutative operations, whose operands a pattern may sort.
  chainLink("TestCommutativeOp", "op_commutative", 4, "result").traits(IsCommutative);
  chainLink("TestCommutative2Op", "op_commutative2", 2, "result").traits(IsCommutative);
  chainLink("TestLargeCommutativeOp", "op_large_commutative", 7, "result").traits(IsCommutative);
};
