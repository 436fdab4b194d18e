#include <gtest/gtest.h>

#include "generator/model/PropertyConstraints.h"
#include "generator/model/TypeConstraints.h"

namespace generator {

/// The second condition contains "||". Without parentheses around it, `value > 2` alone would satisfy the
/// whole constraint, so 3 would be allowed.
TEST(PropertyConstraint, CombinedConditionsAreParenthesized) {
  PropertyConstraint both = Int64Prop.where("value != 3", "").where("value < 0 || value > 2", "");
  EXPECT_EQ(both.condition, "(value != 3) && (value < 0 || value > 2)");
}

TEST(Constraint, ListsThatCombineConditionsHaveParentheses) {
  PropertyConstraint list = nonEmpty(Int64ListProp.where("value[0] == 1 || value[0] == 2", ""));
  EXPECT_EQ(list.condition, "(!value.empty()) && (value[0] == 1 || value[0] == 2)");
}

/// A constraint without a condition allows everything, and so does a choice that includes it.
TEST(Constraint, AnyTypeOfUncheckedTypeAllowsEverything) {
  EXPECT_EQ(anyTypeOf({I32, UncheckedType}).condition, "");
  EXPECT_EQ(anyTypeOf({I32, F32}).condition, "(type.isSignlessInteger(32)) || (type.isF32())");
}

}  // namespace generator
