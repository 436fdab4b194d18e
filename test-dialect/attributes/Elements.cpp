/*
 * Describes an attribute that holds a shape and two that act as element containers. Of those two,
 * one stores its numbers itself and the other refers to a resource that holds them.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions elementAttributes = [] {
  attribute("TestDecimalShapeAttr", "decimal_shape").parameter("shape", "dosk::ArrayRef<int64_t>").ownText();
  attribute("TestI64ElementsAttr", "i64_elements")
      .requiredSelfType("pyxo::ShapedType")
      .parameter("elements", "dosk::ArrayRef<uint64_t>")
      .implements("ElementsAttr", {{"getShapedType", "return getType();"},
                                   {"isSplat", "return getType().getNumElements() == 1;"},
                                   "getValuesImpl"})
      .ownText()
      .verifier();
  attribute("TestExtern1DI64ElementsAttr", "e1di64_elements")
      .named("TestExtern1DI64ElementsAttr")
      .requiredSelfType("pyxo::ShapedType")
      .parameter(
          "handle", "test::TestDialectResourceBlobHandle",
          {.declaredType = "TestDialectResourceBlobHandle", .header = "test-dialect/behaviour/Elements.h"})
      .implements("ElementsAttr", {{"getShapedType", "return getType();"},
                                   {"isSplat", "return getType().getNumElements() == 1;"},
                                   "getValuesImpl"})
      .members(
          "/// The data of the resource, or nothing while it has none.\n"
          "dosk::ArrayRef<uint64_t> getElements() const;")
      .form("`<` handle `>`");
};
