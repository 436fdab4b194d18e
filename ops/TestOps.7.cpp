/*
 * Defines operations for patterns that bind a value more than once, operations that hold
 * enumerations as attributes or as properties, and operations that infer result types or restrict
 * their properties. All definitions are made in one lambda, which goes into a static Definitions
 * object. Constraints that several definitions need are built once as local constants and then
 * passed to each of them.
 */
#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  chainLink("OpP", "op_p", 6);
  op("OpQ", "op_q").operand("", AnyType).operand("", AnyType).result("", AnyType);
  op("OpR", "op_r").operand("", AnyInteger).operand("", AnyInteger).result("", AnyInteger);
  op("OpS", "op_s").operand("", AnyInteger).attribute("value", AnyAttr).result("", AnyInteger);

  // Values that patterns use more than once.
  chainLink("OpSymbolBindingA", "symbol_binding_a", 1).attribute("attr", I64Attr);
  chainLink("OpSymbolBindingB", "symbol_binding_b", 1);
  chainLink("OpSymbolBindingC", "symbol_binding_c", 1);
  chainLink("OpSymbolBindingD", "symbol_binding_d", 2).attribute("attr", I64Attr);
  op("OpSymbolBindingNoResult", "symbol_binding_no_result").operand("", I32);

  // Enumerations as attributes and as properties, which are attributes of the one or the other kind.
  op("OpWithBitEnum", "op_with_bit_enum")
      .attribute("value", TestBitEnumAttr)
      .attribute("tag", optional(AnyAttr))
      .form("value (`tag` tag^)? attr-dict");
  op("OpWithBitEnumVerticalBar", "op_with_bit_enum_vbar")
      .attribute("value", TestBitEnumVerticalBarAttr)
      .attribute("tag", optional(AnyAttr))
      .form("value (`tag` tag^)? attr-dict");
  op("OpWithEnum", "op_with_enum")
      .attribute("value", TestEnumAttr)
      .attribute("tag", optional(AnyAttr))
      .form("value (`tag` tag^)? attr-dict");
  op("OpWithEnumProp", "op_with_enum_prop").property("value", TestEnumProp).form("value attr-dict");
  // Builds the two properties that differ only in their storage template. For
  // "EnumOrAttributeProperty" the last argument becomes "EnumOrAttributeProperty<$,
  // test::TestEnumAttr>", in which $ holds the place of the enumeration's type.
  auto testEnumProperty = [](const std::string &kind) {
    return enumProperty("test::TestEnum", "a test enum", "attributes/Enumerations.h",
                        kind + "<$, test::TestEnumAttr>");
  };
  op("OpWithEnumPropAttrForm", "op_with_enum_prop_attr_form")
      .property("value", testEnumProperty("EnumOrAttributeProperty"))
      .form("prop-dict attr-dict");
  op("OpWithEnumPropAttrFormAlways", "op_with_enum_prop_attr_form_always")
      .property("value", testEnumProperty("EnumAsAttributeProperty"))
      .form("prop-dict attr-dict");
  // Both values of the operation below share this constraint and thus the default Read. Its text
  // always has value1, while value2 anchors an optional group and may be left out.
  const PropertyConstraint namedBits = enumProperty("test::TestBitEnum", "a test bit enum",
                                                    "attributes/Enumerations.h", "NamedBitsProperty<$>")
                                           .withDefault("test::TestBitEnum::Read");
  op("OpWithBitEnumPropNamed", "op_with_bit_enum_prop_named")
      .property("value1", namedBits)
      .property("value2", namedBits)
      .form("value1 (value2^)? attr-dict");

  op("OpWithDataLayoutOp", "op_with_data_layout")
      .regions()
      .traits(IsIsolatedFromAbove, HasDefaultDLTIDataLayout)
      .implements("DataLayoutOpInterface");
  op("OpWithInferTypeAdaptorInterfaceOp", "op_with_infer_type_adaptor_if")
      .operand("x", tensorOf(AnyType))
      .operand("y", tensorOf(AnyType))
      .result("", tensorOf(AnyType))
      .implements("InferTypeOpInterface")
      .traits(InferTypeOpAdaptor);
  // Names inferReturnTypes as the interface method it implements. The operation above names none
  // and has the trait InferTypeOpAdaptor instead.
  op("OpWithInferTypeInterfaceOp", "op_with_infer_type_if")
      .operand("", tensorOf(AnyType))
      .operand("", tensorOf(AnyType))
      .result("", tensorOf(AnyType))
      .implements("InferTypeOpInterface", {"inferReturnTypes"});

  // As this is const, withDefault and the wrappers below give new constraints and leave it as it
  // is for the next property.
  const PropertyConstraint NonNegative = NonNegativeInt64Prop;
  // The nesting decides what is allowed. An empty list is fine for array but not for the non_empty
  // properties, and non_empty_optional may be absent, but if present needs at least one element,
  // none of them negative. For more_constrained, 0 and 5 pass, while -1 and 6 do not.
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
};
