/*
 * Defines operations that differ mainly in the attribute in front of the `:`. The shared lambda
 * covers one constraint per call, and two more operations combine the `:` with optional parts.
 */
#include "generator/Definitions.h"

using namespace generator;

// An attribute before a ":" must not read the text after the ":" as its own type.

static const Definitions colons = [] {
  auto define = [](const std::string &name, const AttributeConstraint &by) {
    op("Colon" + toCamelCase(name), "colon_" + name)
        .operand("x", AnyType)
        .attribute("by", by)
        .form("x `,` by attr-dict `:` type(x)");
  };
  define("number", I32Attr);
  define("truth", I1Attr);
  define("index", IndexAttr);
  define("any_number", AnyIntegerAttr);
  define("string", StringAttr);
  define("type", TypeAttr);
  define("list", StringArrayAttr);
  define("symbol", SymbolRefAttr);
  define("any", AnyAttr);
  define("typed", TypedAttr);
  op("ColonAfterPart", "colon_after_part")
      .operand("x", AnyType)
      .attribute("by", optional(I32Attr))
      .form("x (`by` by^)? attr-dict `:` type(x)");
  // Here the `:` belongs to the optional part, so it is written only if x is present.
  op("ColonInPart", "colon_in_part")
      .operand("x", optional(AnyType))
      .attribute("by", I32Attr)
      .form("by (`:` x^ `,` type(x))? attr-dict");
};
