#include "test-dialect/ops/Constraints.h"

using namespace generator;

static const Definitions optionalAttributeSyntax = [] {
  const AttributeConstraint Case5 = SomeI64EnumAttr.withDefault("SomeI64Enum::Case5");

  op("FormatOptAttrAOp", "format_opt_attr_op_a")
      .attribute("opt_attr", optional(I64Attr))
      .form("(`(` opt_attr^ `)`)? attr-dict");
  op("FormatOptAttrBOp", "format_opt_attr_op_b")
      .attribute("opt_attr", optional(I64Attr))
      .form("(opt_attr^)? attr-dict");
  op("FormatOptSymbolNameAttrOp", "format_opt_symbol_name_attr_op")
      .attribute("opt_attr", optional(SymbolNameAttr))
      .form("(opt_attr^)? attr-dict");
  op("FormatOptSymbolRefAttrOp", "format_opt_symbol_ref_attr_op")
      .attribute("opt_attr", optional(SymbolRefAttr))
      .form("(opt_attr^)? attr-dict");
  op("FormatOptionalEnumAttr", "format_optional_enum_attr")
      .attribute("attr", optional(SomeI64EnumAttr))
      .form("(attr^)? attr-dict");

  // Attributes that are printed only if they differ from their defaults.
  op("FormatOptionalDefaultAttrs", "format_optional_default_attrs")
      .attribute("str", StringAttr.withDefault("\"default\""))
      .attribute("sym", SymbolNameAttr.withDefault("\"default\""))
      .attribute("e", Case5)
      .form("(str^)? (sym^)? (e^)? attr-dict");
  op("FormatOptionalDefaultEnumAttrs", "format_optional_default_enum_attr")
      .attribute("e", Case5)
      .form("(e^)? attr-dict");

  // Unit attributes, which are only present or absent.
  op("FormatOptionalUnitAttr", "format_optional_unit_attribute")
      .attribute("is_optional", optional(UnitAttr))
      .form("(`is_optional` is_optional^)? attr-dict");
  op("FormatOptionalUnitAttrNoElide", "format_optional_unit_attribute_no_elide")
      .attribute("is_optional", optional(UnitAttr))
      .form("(is_optional^)? attr-dict");
  op("FormatOptionalWithElse", "format_optional_else")
      .attribute("isFirstBranchPresent", optional(UnitAttr))
      .form("(`then` isFirstBranchPresent^)? : (`else`) attr-dict");
  op("TestEllipsisOp", "ellipsis")
      .operand("operands", variadic(AnyType))
      .attribute("variadic", optional(UnitAttr))
      .form("`(` operands (`...` variadic^)? `)` attr-dict `:` type(operands) `...`");
};
