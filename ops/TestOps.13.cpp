#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("TestDialectCanonicalizerOp", "dialect_canonicalizable").result("result", I32);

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
