/*
 * Defines test operations that hold enumeration values, first as attributes and then as
 * properties. Many of them differ in a single point, such as the enumeration or the property's
 * kind, so that the ways to store and write a value can be compared. The lambda uses shared
 * constraints, some of which come from ops/Constraints.h.
 */
#include "ops/Constraints.h"

// Enumerations as attributes and as properties.

using namespace generator;

/// The same property with another way to hold and write it.
static PropertyConstraint ofKind(PropertyConstraint property, const std::string &kind) {
  // Changes the copy that was passed by value, so that shared constants such as `TestEnumProp`
  // keep their own kind.
  property.kind = kind;
  return property;
}

static const Definitions operations = [] {
  // Attributes.
  op("I32EnumAttrOp", "i32_enum_attr").attribute("attr", SomeI32EnumAttr).result("val", I32);
  // The result is I32 here too: the 64 bits concern the attribute alone.
  op("I64EnumAttrOp", "i64_enum_attr").attribute("attr", SomeI64EnumAttr).result("val", I32);
  // The `^` makes `tag` the anchor of the optional group: the keyword and the attribute are
  // written together if the attribute is present, and both are left out otherwise.
  op("OpWithEnum", "op_with_enum")
      .attribute("value", TestEnumAttr)
      .attribute("tag", optional(AnyAttr))
      .form("value (`tag` tag^)? attr-dict");
  op("OpWithBitEnum", "op_with_bit_enum")
      .attribute("value", TestBitEnumAttr)
      .attribute("tag", optional(AnyAttr))
      .form("value (`tag` tag^)? attr-dict");
  op("OpWithBitEnumVerticalBar", "op_with_bit_enum_vbar")
      .attribute("value", TestBitEnumVerticalBarAttr)
      .attribute("tag", optional(AnyAttr))
      .form("value (`tag` tag^)? attr-dict");

  // Properties.
  op("OpWithSimpleEnum8Prop", "op_with_simple_enum_8_prop")
      .property("value",
                enumProperty("test::SimpleEnum8", "allowed i8 cases: 254, 255", "attributes/Enumerations.h"))
      .form("value attr-dict");
  // The cases 65534 and 65535 are the highest unsigned values of 16 bits. Read as signed numbers,
  // the same bits would mean -2 and -1.
  op("OpWithSimpleEnum16Prop", "op_with_simple_enum_16_prop")
      .property("value", enumProperty("test::SimpleEnum16", "allowed i16 cases: 65534, 65535",
                                      "attributes/Enumerations.h"))
      .form("value attr-dict");
  op("OpWithEnumProp", "op_with_enum_prop").property("value", TestEnumProp).form("value attr-dict");
  // The dictionary takes "#test.enum second" as well as 1. The second of them also prints it so.
  op("OpWithEnumPropAttrForm", "op_with_enum_prop_attr_form")
      .property("value", ofKind(TestEnumProp, "EnumOrAttributeProperty<test::TestEnum, test::TestEnumAttr>"))
      .form("prop-dict attr-dict");
  // Name and form match the operation above, so a difference in the text comes from the property's
  // class.
  op("OpWithEnumPropAttrFormAlways", "op_with_enum_prop_attr_form_always")
      .property("value", ofKind(TestEnumProp, "EnumAsAttributeProperty<test::TestEnum, test::TestEnumAttr>"))
      .form("prop-dict attr-dict");

  // Sets, written "read, write" or "bit_enum<read, write>".
  const PropertyConstraint bits = TestBitEnumProp.withDefault("test::TestBitEnum::Read");
  // `value2` anchors its group and has a default. If both values are `Read`, the group is left out
  // and "read" appears once.
  op("OpWithTestBitEnum", "op_with_bit_enum_prop")
      .property("value1", bits)
      .property("value2", bits)
      .form("value1 (value2^)? attr-dict `:` `(` `)`");
  // `ofKind` replaces nothing but the kind, so these properties keep the default `Read`.
  const PropertyConstraint namedBits = ofKind(bits, "NamedBitsProperty<test::TestBitEnum>");
  op("OpWithBitEnumPropNamed", "op_with_bit_enum_prop_named")
      .property("value1", namedBits)
      .property("value2", namedBits)
      .form("value1 (value2^)? attr-dict");
};
