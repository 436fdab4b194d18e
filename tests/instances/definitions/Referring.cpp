#include "generator/Definitions.h"

using namespace generator;

// ShortTexts.cpp and this file each need a complete class from the other.

static const Definitions referring = [] {
  attribute("ReferredAttr", "referred").parameter("layer", "terse::LayerType").form("`<` layer `>`");
  op("Referring", "referring")
      .attribute("a", dialectAttr("terse::NoteAttr"))
      .result("b", dialectType("terse::ColourType"))
      .form("a attr-dict `:` type(b)");
};
