#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("OptionalCustomAttrOp", "optional_custom_attr")
      .attribute("attr", optional(I1Attr))
      .form("attr-dict (custom OptionalCustomParser(attr)^)? : (`bar`)");
  op("OpX", "op_x").operand("input", AnyInteger).result("output", AnyInteger);
};
