#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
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
};
