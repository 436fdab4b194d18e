#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("YieldOp", "yield").operand("values", variadic(AnyType)).traits(IsTerminator).noMemoryEffects();
};
