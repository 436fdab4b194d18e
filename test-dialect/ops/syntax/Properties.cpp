#include "test-dialect/ops/Constraints.h"

using namespace generator;

static const Definitions propertySyntax = [] {
  op("FormatOptionalUnitProperty", "format_optional_unit_property")
      .property("is_optional", UnitProp)
      .form("(`is_optional` is_optional^)? attr-dict");
  op("FormatOptionalUnitPropertyNoElide", "format_optional_unit_property_no_elide")
      .property("is_optional", UnitProp)
      .form("(is_optional^)? attr-dict");
  op("FormatOptionalPropDict", "format_optional_prop_dict")
      .property("a", optional(StringProp))
      .property("b", Int32Prop.withDefault("1"))
      .form("prop-dict attr-dict");
  op("OpWithTwoDefaultEnumProps", "op_with_two_default_enum_props")
      .property("value1", enumProperty(TestEnum).withDefault("test::TestEnum::First"))
      .property("value2", enumProperty(TestOtherEnum).withDefault("test::TestOtherEnum::Dog"))
      .form("(value1^)? (value2^)? attr-dict");
  op("OpWithTwoDefaultBitEnumProps", "op_with_two_default_bit_enum_props")
      .property("value1", enumProperty(TestBitEnum).withDefault("test::TestBitEnum::Read"))
      .property("value2",
                enumProperty(TestBitEnumVerticalBar).withDefault("test::TestBitEnumVerticalBar::User"))
      .form("(value1^)? (value2^)? attr-dict");
};
