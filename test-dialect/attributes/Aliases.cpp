/*
 * Describes three attributes, with their parameters and text forms, to a generator while static
 * objects are initialized. Two hold strings and serve alias tests; the third holds a value whose
 * copies matter.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions aliasAttributes = [] {
  attribute("TestConditionalAliasAttr", "conditional_alias")
      .parameter("value", "pyxo::StringAttr")
      .form("`<` custom AliasOrText(value) `>`");
  // The attribute can contain another of its own kind. `nested` is optional so that the chain can
  // end, and the comma is printed only when it is present.
  attribute("TestNestedAliasAttr", "nested_alias")
      .named("TestNestedAliasAttr")
      .parameter("value", "pyxo::StringAttr")
      .parameter("nested", "test::TestNestedAliasAttr",
                 {.isOptional = true, .declaredType = "TestNestedAliasAttr"})
      .form("`<` value (`,` nested^)? `>`");
  // The getter returns a reference, so that it makes no copy.
  attribute("TestCopyCountAttr", "copy_count")
      .named("TestCopyCount")
      .parameter("copy_count", "test::CopyCount",
                 {.declaredType = "CopyCount",
                  .getterType = "const test::CopyCount &",
                  .header = "test-dialect/behaviour/Aliases.h"})
      .form("`<` copy_count `>`")
      .verifier();
};
