#include "generator/Definitions.h"

using namespace generator;

// Parameters whose classes another file defines, which in turn has some of this one.

static const Definitions holders = [] {
  const EnumerationName colour = {"terse::Colour", "a colour"};
  enumeration(colour, 32).value("Red", 0).value("Blue", 1).integerAttribute();
  op("ColourHolder", "colour_holder")
      .attribute("a", enumAttr(colour))
      .property("b", enumProperty(colour))
      .form("a b attr-dict");
  attribute("InnerAttr", "inner").parameter("number", "int").form("`<` number `>`");
  attribute("OuterAttr", "outer")
      .parameter("held", "dosk::ArrayRef<terse::HeldType>", {.isInSquares = true})
      .form("`<` held `>`");
};
