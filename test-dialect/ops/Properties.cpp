#include "test-dialect/ops/Constraints.h"

// Properties: members of any C++ type, stored in the operation. They are not attributes.

using namespace generator;

static const Definitions properties = [] {
  op("TestOpWithProperties", "with_properties")
      .property("a", Int64Prop)
      .attribute("b", StringAttr)
      .property("c", StringProp)
      .property("flag", BoolProp)
      .property("array", Int64ListProp)
      .property("array32", Int32ListProp)
      .form(
          "`a` `=` a `,` `b` `=` b `,` `c` `=` c `,` `flag` `=` flag `,` `array` `=` array `,` "
          "`array32` `=` array32 attr-dict");
  op("TestOpWithPropertiesAndAttr", "with_properties_and_attr")
      .attribute("lhs", I32Attr)
      .property("rhs", Int64Prop)
      .form("lhs prop-dict attr-dict");
  op("TestOpWithEmptyProperties", "empty_properties").form("prop-dict attr-dict");
  op("TestOpWithDefaultValuedProperties", "with_default_valued_properties")
      .attribute("a", I32Attr.withDefault("0"))
      .property("b", StringProp.withDefault("\"\""))
      .property("c", Int32Prop.withDefault("-1"))
      .property("unit", UnitProp)
      .form("(a^)? : (`na`) (b^)? (c^)? (unit^)? attr-dict");
  op("TestOpWithOptionalProperties", "with_optional_properties")
      .attribute("anAttr", optional(I32Attr))
      .property("simple", optional(Int64Prop))
      .property("simplei8", optional(Int8Prop))
      .property("simpleui8", optional(UInt8Prop))
      .property("nonTrivialStorage", optional(StringProp))
      .property("hasDefault", delimitedOptional(Int64Prop))
      .property("nested", delimitedOptional(optional(Int64Prop)))
      .property("longSyntax", delimitedOptional(StringProp))
      .property("hasUnit", UnitProp)
      .property("maybeUnit", delimitedOptional(UnitProp))
      .form(
          "(`anAttr` `=` anAttr^)? (`simple` `=` simple^)? (`simplei8` `=` simplei8^)? "
          "(`simpleui8` `=` simpleui8^)? (`nonTrivialStorage` `=` nonTrivialStorage^)? "
          "(`hasDefault` `=` hasDefault^)? (`nested` `=` nested^)? (`longSyntax` `=` longSyntax^)? "
          "(`hasUnit` hasUnit^)? (`maybeUnit` `=` maybeUnit^)? attr-dict");
  op("TestOpWithArrayProperties", "with_array_properties")
      .property("ints", arrayOf(Int64Prop))
      .property("strings", arrayOf(StringProp))
      .property("nested", arrayOf(arrayOf(Int32Prop)))
      .property("opt", optional(arrayOf(Int32Prop)))
      .property("explicitOptions", arrayOf(optional(Int64Prop)))
      .property("explicitUnits", arrayOf(UnitProp))
      .property("hasDefault", arrayOf(Int64Prop).withDefault("{}"))
      .form(
          "`ints` `=` ints `strings` `=` strings `nested` `=` nested `opt` `=` opt "
          "`explicitOptions` `=` explicitOptions `explicitUnits` `=` explicitUnits "
          "(hasDefault^ `thats_has_default`)? attr-dict");
  const PropertyConstraint NonNegative = NonNegativeInt64Prop;
  op("OpWithPropertyPredicates", "op_with_property_predicates")
      .property("scalar", NonNegative)
      .property("optional", optional(NonNegative))
      .property("defaulted", NonNegative.withDefault("0"))
      .property("more_constrained", Int64Prop.where("value >= 0 && value <= 5", "between 0 and 5"))
      .property("array", arrayOf(NonNegative))
      .property("non_empty_unconstrained", nonEmpty(arrayOf(Int64Prop)))
      .property("non_empty_constrained", nonEmpty(arrayOf(NonNegative)))
      .property("non_empty_optional", optional(nonEmpty(arrayOf(NonNegative))))
      .property("unconstrained", Int64Prop)
      .form("attr-dict prop-dict");

  // Properties with their own functions for text, attributes or bytecode.
  const PropertyConstraint wrapped =
      structProperty("test::test_properties::MyPropStruct", "test-dialect/behaviour/Properties.h");
  op("TestOpWithWrappedProperties", "with_wrapped_properties")
      .property("prop", wrapped)
      .form("prop-dict attr-dict");
  op("TestOpWithWrappedProperties2", "with_wrapped_properties2")
      .property("prop", wrapped)
      .form("prop-dict attr-dict");
  op("TestOpWithNiceProperties", "with_nice_properties")
      .property("prop",
                structProperty("test::PropertiesWithCustomPrint", "test-dialect/behaviour/Properties.h",
                               "test::TestOpWithNiceProperties"))
      .ownPropertyText()
      .members(R"(static dosk::LogicalResult readFromPyxoBytecode(pyxo::DialectBytecodeReader &reader,
    PropertiesWithCustomPrint &properties);
static void writeToPyxoBytecode(pyxo::DialectBytecodeWriter &writer, const PropertiesWithCustomPrint &properties);)")
      .form("prop-dict attr-dict");
  op("TestOpWithVersionedProperties", "with_versioned_properties")
      .property("prop", structProperty("test::VersionedProperties", "test-dialect/behaviour/Properties.h",
                                       "test::TestOpWithVersionedProperties"))
      .ownPropertyText()
      .members(
          "static dosk::LogicalResult readFromPyxoBytecode(pyxo::DialectBytecodeReader &reader, "
          "test::VersionedProperties &properties);\n"
          "static void writeToPyxoBytecode(pyxo::DialectBytecodeWriter &writer, "
          "const test::VersionedProperties &properties);")
      .form("prop-dict attr-dict");
  op("TestOpUsingIntPropertyWithWorseBytecode", "using_int_property_with_worse_bytecode")
      .property("value", Int64AsAttributeProp);

  // Properties that custom directives read and print.
  op("TestOpUsingPropertyInCustom", "using_property_in_custom")
      .property("prop", Int64ListProp)
      .form("custom UsingPropertyInCustom(prop) attr-dict");
  op("TestOpUsingPropertyInCustomAndOther", "using_property_in_custom_and_other")
      .property("prop", Int64ListProp)
      .property("other", Int64Prop)
      .form("custom UsingPropertyInCustom(prop) prop-dict attr-dict");
  op("TestOpUsingPropertyRefInCustom", "using_property_ref_in_custom")
      .property("first", Int64Prop)
      .property("second", Int64Prop)
      .form("custom IntProperty(first) `+` custom SumProperty(second, ref(first)) attr-dict");
};
