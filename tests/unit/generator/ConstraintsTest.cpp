#include <gtest/gtest.h>

#include "generator/model/PropertyConstraints.h"

namespace generator {

/// Without the parentheses, 3 would satisfy the condition, because `value > 2` would be enough.
TEST(PropertyConstraint, CombinedConditionsAreParenthesized) {
  PropertyConstraint both = Int64Prop.where("value != 3", "").where("value < 0 || value > 2", "");
  EXPECT_EQ(both.condition, "(value != 3) && (value < 0 || value > 2)");
}

}  // namespace generator
