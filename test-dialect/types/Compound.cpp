/*
 * Defines test types for the generator that are nested in each other, hold structured parameters
 * or leave their text form to code of their own. A type has either a `form`, which spells out its
 * syntax, or `ownText`, unless it has no parameters and needs neither.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions compoundTypes = [] {
  type("SimpleAType", "smpla");
  type("TestI32Type", "i32");
  type("CompoundAType", "cmpnd_a")
      .parameter("widthOfSomething", "int")
      .parameter("oneType", "pyxo::Type")
      .parameter("arrayOfInts", "dosk::ArrayRef<int>")
      .ownText();
  type("CompoundNestedInnerType", "cmpnd_inner")
      .named("CompoundNestedInnerType")
      .parameter("some_int", "int")
      .parameter("cmpdA", "test::CompoundAType", {.declaredType = "::test::CompoundAType"})
      .checked()
      .form("`<` some_int cmpdA `>`");
  // Holds the inner type by its C++ class, so other types don't fit as the parameter. The literal
  // `i` precedes it in the text.
  type("CompoundNestedOuterType", "cmpnd_nested_outer")
      .named("CompoundNestedOuterType")
      .parameter("inner", "test::CompoundNestedInnerType",
                 {.declaredType = "::test::CompoundNestedInnerType"})
      .checked()
      .form("`<` `i` inner `>`");
  // Has the same parameter as the type above and differs in its names and in `qualified`, so the
  // two forms can be compared.
  type("CompoundNestedOuterQualType", "cmpnd_nested_outer_qual")
      .named("CompoundNestedOuterTypeQual")
      .parameter("inner", "test::CompoundNestedInnerType",
                 {.declaredType = "::test::CompoundNestedInnerType"})
      .checked()
      .form("`<` `i` qualified(inner) `>`");

  // The added alias lets code refer to `Signedness` as `SignednessSemantics` too.
  type("TestIntegerType", "int")
      .parameter("width", "unsigned")
      .parameter("signedness", "test::Signedness", {.header = "test-dialect/behaviour/Compound.h"})
      .members("using SignednessSemantics = Signedness;")
      .verifier()
      .ownText();
  type("StructType", "struct")
      .parameter("fields", "dosk::ArrayRef<test::FieldInfo>", {.header = "test-dialect/behaviour/Compound.h"})
      .ownText();
  // The form lists the parameters by name, so a new parameter must be added there as well.
  type("TestStructTypeCaptureAllType", "struct_capture_all")
      .named("TestTypeStructCaptureAll")
      .parameter("v0", "int")
      .parameter("v1", "int")
      .parameter("v2", "int")
      .parameter("v3", "int")
      .form("`<` struct(v0, v1, v2, v3) `>`");
  type("TestCustomStorageCtorType", "custom_storage_ctor_type")
      .parameter("value", "int")
      .form("`<` value `>`");
  type("TestTypeNewlineAndIndentType", "newline_and_indent").ownText();
};
