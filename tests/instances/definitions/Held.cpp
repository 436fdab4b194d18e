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
  op("DerivedType", "derived_type")
      .operand("input", AnyType)
      .derivedAttribute("x", "pyxo::Type", "op.getOperand().getType()", "TypeAttr::get(value)");
};
