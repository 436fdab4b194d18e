/*
 * Describes operations whose text contains a set of clauses, separated by `|` in the form. Clauses
 * can be left out and come in any order, and each starts with its own literal, by which the parser
 * chooses it.
 */
#include "test-dialect/ops/Constraints.h"

using namespace generator;

static const Definitions clauseSetSyntax = [] {
  // Neither literal is tied to an attribute, so the operation does not record which were read.
  op("OIListAllowedLiteral", "oilist_allowed_literal").form("clause-set(`foo` | `bar`) `buzz` attr-dict");
  // The literal and the attribute need not share a name: `thirdKeyword` sets
  // `diffNameUnitAttrKeyword`.
  op("OIListTrivial", "oilist_with_keywords_only")
      .attribute("keyword", optional(UnitAttr))
      .attribute("otherKeyword", optional(UnitAttr))
      .attribute("diffNameUnitAttrKeyword", optional(UnitAttr))
      .form(
          "clause-set(`keyword` keyword | `otherKeyword` otherKeyword | `thirdKeyword` "
          "diffNameUnitAttrKeyword) "
          "attr-dict");
  // A unit property is already a flag, so it is not wrapped in `optional`.
  op("OIListTrivialProperties", "oilist_with_keywords_only_properties")
      .property("keyword", UnitProp)
      .property("otherKeyword", UnitProp)
      .property("diffNameUnitPropKeyword", UnitProp)
      .form(
          "clause-set(`keyword` keyword | `otherKeyword` otherKeyword | `thirdKeyword` "
          "diffNameUnitPropKeyword) "
          "attr-dict");
  // Stored sizes tell which clause an operand came from: with `otherKeyword` alone they are 0, 1,
  // 0.
  op("OIListSimple", "oilist_with_simple_args")
      .operand("arg0", optional(AnyType))
      .operand("arg1", optional(AnyType))
      .operand("arg2", optional(AnyType))
      .traits(AttrSizedOperandSegments)
      .form(
          "clause-set(`keyword` arg0 `:` type(arg0) | `otherKeyword` arg1 `:` type(arg1) | `thirdKeyword` "
          "arg2 `:` "
          "type(arg2)) attr-dict");
  // The parentheses mark where each list ends.
  op("OIListVariadic", "oilist_variadic_with_parens")
      .operand("arg0", variadic(AnyType))
      .operand("arg1", variadic(AnyType))
      .operand("arg2", variadic(AnyType))
      .traits(AttrSizedOperandSegments)
      .form(
          "clause-set(`keyword` `(` arg0 `:` type(arg0) `)` | `otherKeyword` `(` arg1 `:` type(arg1) `)` | "
          "`thirdKeyword` `(` arg2 `:` type(arg2) `)`) attr-dict");
  // Mixes three kinds of clause: a list, a custom directive and a bare flag. Only the two operand
  // groups have stored sizes.
  op("OIListCustom", "oilist_custom")
      .operand("arg0", variadic(AnyType))
      .operand("optOperand", optional(I32))
      .attribute("nowait", optional(UnitAttr))
      .traits(AttrSizedOperandSegments)
      .form(
          "clause-set(`private` `(` arg0 `:` type(arg0) `)` | `reduction` custom "
          "CustomOptionalOperand(optOperand) | "
          "`nowait` nowait) attr-dict");
};
