#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  // Attributes whose own type matters.
  const AttributeConstraint IntegerStringAttr = stringAttrOf(AnyInteger);
  op("TypedAttrOp", "typed_attr")
      .attribute("type", TypeAttr)
      .attribute("attr", AnyAttr)
      .form("attr-dict type `=` custom AttrElideType(ref(type), attr)");
  op("TypedStringAttrWithMixedTypeOp", "string_attr_with_mixed_type")
      .attribute("attr", anyAttrOf({IntegerStringAttr, I64Attr}))
      .form("attr attr-dict");
  op("TypedStringAttrWithTypeOp", "string_attr_with_type")
      .attribute("attr", IntegerStringAttr)
      .form("attr attr-dict");
};
