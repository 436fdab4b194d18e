#include "generator/Definitions.h"

using namespace generator;

// Classes from this file and from ShortTexts.cpp use each other.

static const Definitions referring = [] {
  attribute("ReferredAttr", "referred").parameter("layer", "terse::LayerType").form("`<` layer `>`");
  op("Referring", "referring")
      .attribute("a", dialectAttr("terse::NoteAttr"))
      .result("b", dialectType("terse::ColourType"))
      .form("a attr-dict `:` type(b)");
};
