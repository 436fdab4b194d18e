/*
 * Declares one attribute with an optional second parameter of the attribute's own type, so that
 * its values can nest.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions attributes = [] {
  attribute("TestNestedAliasAttr", "nested_alias")
      .named("TestNestedAliasAttr")
      .parameter("value", "pyxo::StringAttr")
      .parameter("nested", "test::TestNestedAliasAttr",
                 {.isOptional = true, .declaredType = "TestNestedAliasAttr"})
      .form("`<` value (`,` nested^)? `>`");
};
