/*
 * Describes an attribute that wraps another between the words `begin` and `end`, and three
 * attributes that hold arrays. The array forms treat an empty array separately, so it is written
 * as `[]`.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions arrayAttributes = [] {
  attribute("TestAttrUglyAttr", "attr_ugly")
      .parameter("attr", "pyxo::Attribute", {.declaredType = "::pyxo::Attribute"})
      .blankAfterMnemonic()
      .form("`begin` attr `end`");
  // Each element's text finishes with the word `end`, so `space` sets a blank before the closing
  // bracket. The arrays below do without it.
  attribute("ArrayOfUglyAttrsAttr", "array_of_ugly")
      .named("TestArrayOfUglyAttrs")
      .parameter("value", "dosk::ArrayRef<test::TestAttrUglyAttr>",
                 {.isOptional = true, .declaredType = "::dosk::ArrayRef<TestAttrUglyAttr>"})
      .form("`[` (`]`)? : (value^ space `]`)");
  attribute("ArrayOfIntsAttr", "array_of_ints")
      .named("TestArrayOfInts")
      .parameter("value", "dosk::ArrayRef<int32_t>",
                 {.isOptional = true, .declaredType = "::dosk::ArrayRef<int32_t>"})
      .form("`[` (`]`)? : (value^ `]`)");
  attribute("ArrayOfEnumsAttr", "array_of_enums")
      .named("TestArrayOfEnums")
      .parameter("value", "dosk::ArrayRef<test::SimpleEnumAttr>",
                 {.isOptional = true, .declaredType = "::dosk::ArrayRef<SimpleEnumAttr>"})
      .form("`[` (`]`)? : (value^ `]`)");
};
