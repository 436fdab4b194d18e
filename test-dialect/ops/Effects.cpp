#include "test-dialect/ops/Constraints.h"

// Memory effects, and whether an operation may be executed speculatively.

using namespace generator;

static const Definitions effects = [] {
  // An operation that states no effects may have any effect.
  op("BlackHoleOp", "blackhole").operand("operand", AnyType);
  op("TestEffectsRead", "op_with_memread").result("result", AnyInteger).effect("Read");
  op("TestEffectsWrite", "op_with_memwrite").effect("Write");
  op("TestEffectsResult", "test_effects_result")
      .result("result", I32)
      .effect("Allocate", "result")
      .effect("Write", "result");
  // Effects on operands, symbols, results and resources.
  op("TestEffectsOpA", "op_with_effects_a")
      .operand("operands", variadic(memrefOf(AnyType)))
      .attribute("first", FlatSymbolRefAttr)
      .attribute("second", SymbolRefAttr)
      .attribute("optional_symbol", optional(SymbolRefAttr))
      .result("result", memrefOf(AnyType))
      .effect("Read", "operands")
      .effect("Read", "first")
      .effect("Write", "second")
      .effect("Read", "optional_symbol")
      .effect("Allocate", "result", "TestResource");
  op("TestEffectsOpB", "op_with_effects_b").effect("Write", "", "TestResource");
  op("OneRegionWithRecursiveMemoryEffectsOp", "one_region_with_recursive_memory_effects")
      .result("", AnyType)
      .region("body", oneBlock)
      .traits(HasRecursiveMemoryEffects);

  // Operations whose attributes list their effects.
  op("ConditionalSideEffectOp", "conditional_side_effect_op")
      .attribute("has_effects", BoolAttr)
      .result("result", AnyType)
      .implements("MemoryEffectOpInterface", {"getEffects"});
  op("SideEffectOp", "side_effect_op")
      .result("result", AnyType)
      .implements("MemoryEffectOpInterface", {"getEffects"})
      .implements("TestEffectOpInterface", {"getEffects"});
  op("SideEffectWithRegionOp", "side_effect_with_region_op")
      .operand("operand", AnyType)
      .result("result", AnyType)
      .region("body")
      .implements("MemoryEffectOpInterface", {"getEffects"})
      .implements("TestEffectOpInterface", {"getEffects"})
      .form("`(` operand `)` body attr-dict `:` type(operand) `->` type(result)");

  // Speculatability.
  op("PureOp", "always_speculatable_op").result("result", I32).pure();
  op("NeverSpeculatableOp", "never_speculatable_op")
      .result("result", I32)
      .implements("ConditionallySpeculatable",
                  {{"getSpeculatability", "return Speculatability::NotSpeculatable;"}});
  op("ConditionallySpeculatableOp", "conditionally_speculatable_op")
      .operand("operand", I32)
      .result("result", I32)
      .implements("ConditionallySpeculatable", {"getSpeculatability"})
      .noMemoryEffects();
  op("RecursivelySpeculatableOp", "recursively_speculatable_op")
      .result("result", I32)
      .region("body", oneBlock)
      .implements("ConditionallySpeculatable")
      .traits(RecursivelySpeculatableImplTrait, HasRecursiveMemoryEffects);
};
