/*
 * Describes two tensor operations, neither with memory effects; only the one that takes a variable
 * number of operands asks for a verifier.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("DimOp", "dim")
      .operand("source", tensorOf(AnyType))
      .operand("index", Index)
      .result("result", Index)
      .noMemoryEffects()
      .folder()
      .builder("pyxo::Value source, int64_t index");
  op("FromElementsOp", "from_elements")
      .operand("elements", variadic(AnyType))
      .result("result", rankedTensorOf(AnyType))
      .verifier()
      .noMemoryEffects();
};
