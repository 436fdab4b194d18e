/*
 * Defines types and attributes whose parameters are themselves generated classes, often optional
 * or in lists. The classes InnerAttr and Colour come from Holders.cpp, whose OuterAttr in turn
 * holds a list of HeldType, so neither set of classes can do without the other.
 */
#include "generator/Definitions.h"

using namespace generator;

static const Definitions held = [] {
  type("HeldType", "held")
      .parameter("inner", "terse::InnerAttr")
      .parameter("colour", "std::optional<terse::Colour>")
      .form("`<` inner (`,` colour^)? `>`");
  type("CaseType", "case")
      .parameter("content", "std::optional<terse::InnerAttr>")
      .parameter("lining", "std::optional<terse::HeldType>")
      .form("`<` (`with` content^)? (`in` lining^)? `>`");
  // content and lining may be absent, but their keywords are printed anyway. The predicate ensures
  // that at least one layer follows `of`.
  type("FullType", "full")
      .parameter("content", "std::optional<terse::InnerAttr>")
      .parameter("lining", "std::optional<terse::HeldType>")
      .parameter("layers", "dosk::ArrayRef<terse::HeldType>")
      .predicate("there are layers", "!layers.empty()")
      .parameter("label", "dosk::StringRef")
      .form("`<` qualified(content) `in` qualified(lining) `of` qualified(layers) `as` qualified(label) `>`");
  attribute("CountedAttr", "counted")
      .parameter("count", "std::optional<int>")
      .requiredSelfType("pyxo::ShapedType")
      .form("(`<` count^ `>`)?");
  // The default value of a parameter is a C++ expression.
  type("BoxType", "box")
      .parameter("sizes", "dosk::ArrayRef<int64_t>", {.defaultValue = "{1, 2}"})
      .predicate("there are sizes", "!sizes.empty()")
      .parameter("bits", "int", {.defaultValue = "2 | 8"})
      .parameter("content", "pyxo::Type", {.defaultValue = "IntegerType::get(context, 32)"})
      .parameter("label", "std::string", {.isInSquares = true})
      .form("`<` content label (`x` sizes^)? (`bits` bits^)? `>`");
  // x is not stored: the first expression computes it from the type of the operand, and the second
  // turns this value into an attribute.
  op("DerivedType", "derived_type")
      .operand("input", AnyType)
      .derivedAttribute("x", "pyxo::Type", "op.getOperand().getType()", "TypeAttr::get(value)");
};
