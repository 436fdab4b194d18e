#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("TestDialectCanonicalizerOp", "dialect_canonicalizable").result("result", I32);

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
      .effect("Allocate", "result", "TestResource")
      .includeInSource("dialect/TestEffects.h");
  op("TestEffectsOpB", "op_with_effects_b")
      .effect("Write", "", "TestResource")
      .includeInSource("dialect/TestEffects.h");
  op("TestEffectsRead", "op_with_memread").result("result", AnyInteger).effect("Read");
  op("TestEffectsResult", "test_effects_result")
      .result("result", I32)
      .effect("Allocate", "result")
      .effect("Write", "result");
  op("TestEffectsWrite", "op_with_memwrite").effect("Write");

  op("TestIdempotentTraitBinaryOp", "op_idempotent_trait_binary")
      .operand("", I32)
      .operand("", I32)
      .result("result", I32)
      .traits(SameOperandsAndResultType)
      .noMemoryEffects()
      .traits(IsIdempotent);
  op("TestIdempotentTraitOp", "op_idempotent_trait")
      .operand("", I32)
      .result("result", I32)
      .traits(SameOperandsAndResultType)
      .noMemoryEffects()
      .traits(IsIdempotent);
};
