#include "test-dialect/ops/Constraints.h"

// Enumerations as attributes and as properties.

using namespace generator;

static const Definitions enumerations = [] {
  // As attributes.
  op("I32EnumAttrOp", "i32_enum_attr").attribute("attr", SomeI32EnumAttr).result("val", I32);
  op("I64EnumAttrOp", "i64_enum_attr").attribute("attr", SomeI64EnumAttr).result("val", I32);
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

  // As properties.
  op("OpWithSimpleEnum8Prop", "op_with_simple_enum_8_prop")
      .property("value", enumProperty(SimpleEnum8))
      .form("value attr-dict");
  op("OpWithSimpleEnum16Prop", "op_with_simple_enum_16_prop")
      .property("value", enumProperty(SimpleEnum16))
      .form("value attr-dict");
  op("OpWithEnumProp", "op_with_enum_prop").property("value", enumProperty(TestEnum)).form("value attr-dict");
  // The next two operations accept `#test.enum second` as well as `1` in the property dictionary. The first
  // one prints `1 : i32`, the second `#test.enum second`.
  op("OpWithEnumPropAttrForm", "op_with_enum_prop_attr_form")
      .property("value", enumProperty(TestEnum, "EnumOrAttributeProperty<$, test::TestEnumAttr>"))
      .form("prop-dict attr-dict");
  op("OpWithEnumPropAttrFormAlways", "op_with_enum_prop_attr_form_always")
      .property("value", enumProperty(TestEnum, "EnumAsAttributeProperty<$, test::TestEnumAttr>"))
      .form("prop-dict attr-dict");

  // Sets of bits, written as `read, write` or `bit_enum<read, write>`.
  const PropertyConstraint bits = enumProperty(TestBitEnum).withDefault("test::TestBitEnum::Read");
  op("OpWithTestBitEnum", "op_with_bit_enum_prop")
      .property("value1", bits)
      .property("value2", bits)
      .form("value1 (value2^)? attr-dict `:` `(` `)`");
  const PropertyConstraint namedBits =
      enumProperty(TestBitEnum, "NamedBitsProperty<$>").withDefault("test::TestBitEnum::Read");
  op("OpWithBitEnumPropNamed", "op_with_bit_enum_prop_named")
      .property("value1", namedBits)
      .property("value2", namedBits)
      .form("value1 (value2^)? attr-dict");
};
