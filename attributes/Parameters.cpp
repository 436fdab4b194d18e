/*
 * Declares an attribute with two integers, whose form lists both between angle brackets.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions attributes = [] {
  attribute("TestAttrParamsAttr", "attr_params")
      .parameter("v0", "int")
      .parameter("v1", "int")
      .form("`<` params `>`");
};
