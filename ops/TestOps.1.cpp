#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("ConditionalSideEffectOp", "conditional_side_effect_op")
      .attribute("has_effects", BoolAttr)
      .result("result", AnyType)
      .implements("MemoryEffectOpInterface", {"getEffects"});
  op("ConditionallySpeculatableOp", "conditionally_speculatable_op")
      .operand("operand", I32)
      .result("result", I32)
      .implements("ConditionallySpeculatable", {"getSpeculatability"})
      .noMemoryEffects();

  op("ConversionCallOp", "conversion_call_op")
      .operand("arg_operands", variadic(AnyType))
      .attribute("callee", SymbolRefAttr)
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .result("", variadic(AnyType))
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallOpInterface");
  function("ConversionFuncOp", "conversion_func_op").ownText();
};
