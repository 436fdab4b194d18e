#include <gtest/gtest.h>

#include "generator/model/PropertyConstraints.h"

namespace generator {

/// Without the parentheses, `value > 2` alone would satisfy the combined condition.
TEST(PropertyConstraint, CombinedConditionsAreParenthesized) {
  PropertyConstraint both = Int64Prop.where("value != 3", "").where("value < 0 || value > 2", "");
  EXPECT_EQ(both.condition, "(value != 3) && (value < 0 || value > 2)");
}

}  // namespace generator
