#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("OptionalCustomAttrOp", "optional_custom_attr")
      .attribute("attr", optional(I1Attr))
      .form("attr-dict (custom OptionalCustomParser(attr)^)? : (`bar`)");
};
