#include "test-dialect/ops/Constraints.h"

using namespace generator;

static const Definitions literalSyntax = [] {
  op("ElseAnchorOp", "else_anchor")
      .operand("a", optional(AnyType))
      .form("`(` (`?`)? : (no-space a^ `:` type(a)) `)` attr-dict");

  op("FormatLiteralOp", "format_literal_op")
      .form(
          "`keyword_$.` `->` `:` `,` `=` `<` `>` `(` `)` `[` `]` no-space `(` space `)` `?` `+` `*` `{` "
          "newline `}` "
          "attr-dict");
  op("FormatLiteralFollowingOptionalGroup", "format_literal_following_optional_group")
      .attribute("type", TypeAttr)
      .attribute("value", optional(AnyAttr))
      .form("(`(` value^ `)`)? `:` type attr-dict");

  op("FormatMaybeEmptyType", "format_maybe_empty_type")
      .operand("input", withoutSummary(dialectType("test::TestTypeOptionalValueTypeType")))
      .form("input `:` type(input) attr-dict");
  op("FormatBuildableTypeOp", "format_buildable_type_op")
      .operand("input", I64)
      .result("output", I64)
      .form("input attr-dict");
};
