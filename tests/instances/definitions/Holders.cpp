#include "generator/Definitions.h"

using namespace generator;

// This file and Held.cpp use each other's classes.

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
      .predicate("it holds something", "!held.empty()")
      .form("`<` held `>`");
};

// A second constant with definitions. A file can have several.
static const Definitions texts = [] {
  const EnumerationName rights = {"terse::Rights", "rights"};
  enumeration(rights, 64).bits(',').value("Read", 1).value("Own", uint64_t(1) << 63);
  // The text can't express an empty set of rights, because there is no keyword for the empty set.
  op("RightsHolder", "rights_holder")
      .property("a", enumProperty(rights))
      .property("b", optional(enumProperty(rights)))
      .property("c", enumProperty(rights).withDefault("terse::Rights::Read"))
      .form("a (`b` b^)? (`c` c^)? attr-dict");
  // These keywords are no words, so they are written in quotes. Before a "(", the parser must not take them
  // for the name of the next operation.
  const EnumerationName length = {"terse::Length", "a length"};
  enumeration(length, 32).value("Foot", 1, "1'").value("Inch", 2, "1\"").integerAttribute();
  op("QuotedKeywords", "quoted_keywords")
      .attribute("a", enumAttr(length))
      .property("b", enumProperty(length))
      .property("c", optional(enumProperty(length)))
      .form("a `(` `)` b `(` `)` (`by` c^)? `(` `)` attr-dict");
  // The type of this attribute is always i1, so the text omits it.
  attribute("MeasureAttr", "measure")
      .parameter("numbers", "dosk::ArrayRef<bool>")
      .predicate("there are numbers", "!numbers.empty()")
      .selfType("builder.getI1Type()")
      .implements("TypedAttr")
      .form("`<` numbers `>`");
  // The type of this attribute is not always directly behind the ">", as in `<5> in "kg" : i32`.
  attribute("WeightAttr", "weight")
      .parameter("number", "int")
      .parameter("unit", "std::string", {.defaultValue = "\"\""})
      .selfType()
      .form("`<` number `>` (`in` unit^)?");
  op("End", "end").traits(IsTerminator);
  op("MeasureHolder", "measure_holder")
      .attribute("a", dialectAttr("terse::MeasureAttr", "tests/instances/Holders.h"))
      .region("body")
      .traits(implicitTerminator("terse::End"))
      .form("a body attr-dict");
};
