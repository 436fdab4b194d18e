/*
 * Describes test attributes with parameters to the code generator. A chain of calls names an
 * attribute and adds its parameters, and a format string then refers to those parameters by name,
 * so a renamed parameter must be renamed in both places.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions parameterAttributes = [] {
  attribute("TestAttrParamsAttr", "attr_params")
      .parameter("v0", "int")
      .parameter("v1", "int")
      .form("`<` params `>`");
  attribute("TestAttrWithOptionalSignedAttr", "attr_with_optional_signed")
      .parameter("value", "std::optional<int64_t>")
      .form("`<` value `>`");
  attribute("TestAttrWithOptionalUnsignedAttr", "attr_with_optional_unsigned")
      .parameter("value", "std::optional<uint64_t>")
      .form("`<` value `>`");
  attribute("TestAttrWithTypeParamAttr", "attr_with_type")
      .named("TestAttrWithTypeParam")
      .parameter("int_type", "pyxo::IntegerType", {.declaredType = "::pyxo::IntegerType"})
      .parameter("any_type", "pyxo::Type", {.declaredType = "::pyxo::Type"})
      .form("`<` int_type `,` any_type `>`");
  // The format string spells only a. The self type has no place between the angle brackets.
  attribute("TestAttrSelfTypeParameterFormatAttr", "attr_self_type_format")
      .parameter("a", "int")
      .selfType()
      .form("`<` a `>`");
  // The builder's declared result is the general pyxo::Attribute because its body makes an
  // IntegerAttr of index type, not an instance of this class.
  attribute("TestOverrideBuilderAttr", "override_builder")
      .named("TestOverrideBuilderAttr")
      .parameter("a", "int")
      .onlyBuilder("pyxo::Attribute", "int a", "return IntegerAttr::get(IndexType::get(context), a);")
      .form("`<` a `>`");
  // The caret ties the choice of group to b. Without b, a = 5 gives "<5>"; with b, the second
  // group adds a comma and b. Both groups must close the bracket themselves.
  attribute("TestCustomAnchorAttr", "custom_anchor")
      .parameter("a", "int")
      .parameter("b", "std::optional<int>")
      .form("`<` a (`>`)? : (`,` custom TrueFalse(b)^ `>`)");
  attribute("TestCustomFloatAttr", "custom_float")
      .parameter("type_str", "pyxo::StringAttr")
      .parameter("value", "dosk::APFloat", {.header = "dosk/APFloat.h"})
      .form("`<` custom NamedFloat(type_str, value) `>`");
  attribute("TestAttrNewlineAndIndentAttr", "newline_and_indent")
      .parameter("indentType", "pyxo::Type")
      .ownText();
};
