#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  // Types of results.
  op("ResultHasSameTypeAsAttr", "result_has_same_type_as_attr")
      .attribute("attr", TypedAttr)
      .result("result", AnyType)
      .sameTypes({"attr", "result"})
      .form("attr `->` type(result) attr-dict");
  op("ResultTypeWithTraitOp", "result_type_with_trait").result("", AnyType).verifier();

  // Names of results.
  op("ResultNameFromTypeInterfaceOp", "result_name_from_type_interface")
      .result("", variadic(AnyType))
      .implements("OpAsmOpInterface");
  op("ResultNameFromTypeOp", "result_name_from_type")
      .result("", AnyType)
      .implements("OpAsmOpInterface", {"getAsmResultNames"});

  // Effects.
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
