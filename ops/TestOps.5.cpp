/*
 * Defines test operations, mostly for rewrite patterns to match and produce: some differ in their
 * number of results, some in their attributes, and a series of chain links has little other
 * content. The lambda that makes them goes into one static Definitions object. Each call of op or
 * chainLink starts a definition, and the calls chained to it fill it in.
 */
#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  op("OneRegionWithRecursiveMemoryEffectsOp", "one_region_with_recursive_memory_effects")
      .result("", AnyType)
      .region("body", RegionConstraint{"region with 1 blocks", 1})
      .traits(HasRecursiveMemoryEffects);

  // Numbers of results that patterns change.
  op("OneResultOp1", "one_result1").attribute("kind", MultiResultOpEnumAttr).result("result1", F32);
  op("OneResultOp2", "one_result2").attribute("kind", MultiResultOpEnumAttr).result("result1", I32);
  op("OneResultOp3", "one_result3").operand("", F32).result("result1", I32);
  op("OneToTwo", "one_to_two").operand("", AnyInteger).result("", AnyInteger).result("", AnyInteger);
  // Both names get the same suffix, so the first round defines OneVResOneVOperandOp1 as
  // one_variadic_out_one_variadic_in1. The loop variable must be a std::string, because + cannot
  // join two character pointers.
  for (std::string number : {"1", "2"})
    op("OneVResOneVOperandOp" + number, "one_variadic_out_one_variadic_in" + number)
        .operand("inputs", variadic(I32))
        .result("outputs", variadic(I32));

  // Attributes that patterns match.
  for (std::string number : {"1", "2"})
    op("OpAllAttrConstraint" + number, "all_attr_constraint_of" + number)
        .attribute("attr", I64ArrayAttr)
        .result("", I32);
  // Only optional_attr can really be absent: a default_valued_attr that is left out counts as 42.
  for (std::string number : {"1", "2"})
    op("OpAttrMatch" + number, "match_op_attribute" + number)
        .attribute("required_attr", I32Attr)
        .attribute("optional_attr", optional(I32Attr))
        .attribute("default_valued_attr", I32Attr.withDefault("42"))
        .attribute("more_attr", I32Attr)
        .result("", I32);
  op("OpAttrMatch3", "match_op_attribute3").attribute("attr", optional(UnitAttr)).result("", I32);
  op("OpAttrMatch4", "match_op_attribute4")
      .attribute("attr1", optional(UnitAttr))
      .attribute("attr2", optional(UnitAttr))
      .result("", I32);

  chainLink("OpA", "op_a", 1).attribute("attr", I32Attr);
  chainLink("OpB", "op_b", 1).attribute("attr", I32Attr);
  chainLink("OpC", "op_c", 1);
  chainLink("OpD", "op_d", 1);
  chainLink("OpE", "op_e", 1);
  chainLink("OpF", "op_f", 1);
  chainLink("OpCrashLong", "op_crash_long", 3);
  chainLink("OpCrashShort", "op_crash_short", 0);
};
