/*
 * Describes attributes that combine numbers, types and other attributes, including some nested two
 * levels deep. Those with a form get their text from it, while those marked `ownText` have it
 * written by hand elsewhere. The definitions refer to each other by C++ class name, so renaming a
 * class means changing each parameter that mentions it.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions compoundAttributes = [] {
  attribute("SimpleAAttr", "smpla");
  attribute("CompoundAAttr", "cmpnd_a")
      .parameter("widthOfSomething", "int")
      .parameter("oneType", "pyxo::Type")
      .parameter("arrayOfInts", "dosk::ArrayRef<int>")
      .ownText();
  attribute("CompoundAttrNestedAttr", "cmpnd_nested")
      .parameter("nested", "test::CompoundAAttr", {.declaredType = "::test::CompoundAAttr"})
      .checked()
      .form("`<` `nested` `=` nested `>`");
  attribute("AttrWithSelfTypeParamAttr", "attr_with_self_type_param").selfType().form("");
  // The attribute takes its own type from the one it wraps: around `5 : i32` its type is `i32`.
  attribute("AttrWithTypeBuilderAttr", "attr_with_type_builder")
      .parameter("attr", "pyxo::IntegerAttr", {.declaredType = "::pyxo::IntegerAttr"})
      .selfType("attr.value.getType()")
      .blankAfterMnemonic()
      .form("attr");
  attribute("AttrWithTraitAttr", "attr_with_trait")
      .traits("pyxo::AttributeTrait::TestAttrTrait")
      .include("test-dialect/behaviour/TestTraits.h");
  attribute("TestSubElementsAccessAttr", "sub_elements_access")
      .parameter("first", "pyxo::Attribute")
      .parameter("second", "pyxo::Attribute")
      .parameter("third", "pyxo::Attribute")
      .ownText();
  // The middle level: an integer and a `CompoundAAttr`. Both outer attributes below contain it.
  attribute("CompoundNestedInnerAttr", "cmpnd_nested_inner")
      .parameter("some_int", "int")
      .parameter("cmpdA", "test::CompoundAAttr", {.declaredType = "::test::CompoundAAttr"})
      .checked()
      .form("`<` some_int cmpdA `>`");
  attribute("CompoundNestedOuterAttr", "cmpnd_nested_outer")
      .parameter("inner", "test::CompoundNestedInnerAttr",
                 {.declaredType = "::test::CompoundNestedInnerAttr"})
      .checked()
      .form("`<` `i` inner `>`");
  // Has the same parameter as the attribute above. The difference is `qualified`, which prints the
  // inner attribute with its full prefix instead of the shortened text.
  attribute("CompoundNestedOuterQualAttr", "cmpnd_nested_outer_qual")
      .parameter("inner", "test::CompoundNestedInnerAttr",
                 {.declaredType = "::test::CompoundNestedInnerAttr"})
      .checked()
      .form("`<` `i` qualified(inner) `>`");
  attribute("SlashAttr", "slash_attr").parameter("lhs", "int").parameter("rhs", "int").ownText();
  attribute("TestCustomStorageCtorAttrAttr", "custom_storage_ctor_attr")
      .named("TestCustomStorageCtorAttr")
      .parameter("value", "int")
      .form("`<` value `>`");
};
