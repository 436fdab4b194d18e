/*
 * Describes operations whose text is partly read and written by custom C++ functions. A
 * directive's arguments are the parts it must fill in when parsing; an argument wrapped in `ref`
 * has been parsed before and is only passed along for reading. Such a reference must therefore
 * come after the element that binds it.
 */
#include "test-dialect/ops/Constraints.h"

using namespace generator;

static const Definitions customDirectiveSyntax = [] {
  // The dictionary itself is the argument, so the directive handles both attributes and no
  // separate `attr-dict` follows.
  op("FormatCustomDirectiveAttrDict", "format_custom_directive_attrdict")
      .attribute("attr", I64Attr)
      .attribute("optAttr", optional(I64Attr))
      .form("custom CustomDirectiveAttrDict(attr-dict)");
  op("FormatCustomDirectiveAttributes", "format_custom_directive_attributes")
      .attribute("attr", I64Attr)
      .attribute("optAttr", optional(I64Attr))
      .form("custom CustomDirectiveAttributes(attr, optAttr) attr-dict");
  // The conditions take the attributes and not their string values, because only the attribute
  // carries a type. Each of the two has its own condition.
  op("FormatCustomDirectiveSpacing", "format_custom_directive_spacing")
      .attribute("attr1", StringAttr)
      .attribute("attr2", StringAttr)
      .form("custom CustomDirectiveSpacing(attr1) custom CustomDirectiveSpacing(attr2) attr-dict")
      .textNeeds("hasTypeWithoutParentheses(op.getAttr1Attr())")
      .textNeeds("hasTypeWithoutParentheses(op.getAttr2Attr())");

  // No types are passed, since I64 fixes them.
  op("FormatCustomDirectiveOperands", "format_custom_directive_operands")
      .operand("operand", I64)
      .operand("optOperand", optional(I64))
      .operand("varOperands", variadic(I64))
      .traits(AttrSizedOperandSegments)
      .form("custom CustomDirectiveOperands(operand, optOperand, varOperands) attr-dict");
  // AnyType leaves the types open, so the directive must also fill in one type argument per
  // operand group.
  op("FormatCustomDirectiveOperandsAndTypes", "format_custom_directive_operands_and_types")
      .operand("operand", AnyType)
      .operand("optOperand", optional(AnyType))
      .operand("varOperands", variadic(AnyType))
      .traits(AttrSizedOperandSegments)
      .form(
          "custom CustomDirectiveOperandsAndTypes(operand, optOperand, varOperands, type(operand), "
          "type(optOperand), "
          "type(varOperands)) attr-dict");
  // The operand is bound by the optional group in front; the directive only sees whether it is
  // there. The `:` is written in both cases.
  op("FormatCustomDirectiveWithOptionalOperandRef", "format_custom_directive_with_optional_operand_ref")
      .operand("optOperand", optional(I64))
      .form("(optOperand^)? `:` custom CustomDirectiveOptionalOperandRef(ref(optOperand)) attr-dict");

  // Shared by the next two forms. The space at the end separates it from the text they append.
  const char *results = "custom CustomDirectiveResults(type(result), type(optResult), type(varResults)) ";
  op("FormatCustomDirectiveResults", "format_custom_directive_results")
      .result("result", AnyType)
      .result("optResult", optional(AnyType))
      .result("varResults", variadic(AnyType))
      .traits(AttrSizedResultSegments)
      .form(std::string(results) + "attr-dict");
  // The first directive binds the types, and the second can then refer to them.
  op("FormatCustomDirectiveResultsWithTypeRefs", "format_custom_directive_results_with_type_refs")
      .result("result", AnyType)
      .result("optResult", optional(AnyType))
      .result("varResults", variadic(AnyType))
      .traits(AttrSizedResultSegments)
      .form(std::string(results) +
            "custom CustomDirectiveWithTypeRefs(ref(type(result)), ref(type(optResult)), "
            "ref(type(varResults))) attr-dict");

  // The group of regions comes last because only the last one may vary in number.
  op("FormatCustomDirectiveRegions", "format_custom_directive_regions")
      .region("region")
      .regions("moreRegions")
      .form("custom CustomDirectiveRegions(region, moreRegions) attr-dict");
  // Must be a terminator, since only terminators may have successors.
  op("FormatCustomDirectiveSuccessors", "format_custom_directive_successors")
      .successor("successor")
      .successors("varSuccessors")
      .traits(IsTerminator)
      .form("custom CustomDirectiveSuccessors(successor, varSuccessors) attr-dict");
};
