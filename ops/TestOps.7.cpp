#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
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
};
