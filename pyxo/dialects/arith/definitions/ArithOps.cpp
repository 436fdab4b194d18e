#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("ConstantOp", "constant")
      .attribute("value", TypedAttr)
      .result("result", AnyType)
      .typeFrom("result", "value", "result type matches constant")
      .traits(ConstantLike)
      .noMemoryEffects()
      .folder()
      .form("attr-dict value");
};
