#include <gtest/gtest.h>

#include "generator/model/PropertyConstraints.h"

namespace generator {

/// Else the second alternative would do without the first test.
TEST(PropertyConstraint, MeetsAllItsTests) {
  PropertyConstraint both = Int64Prop.where("value != 3", "").where("value < 0 || value > 2", "");
  EXPECT_EQ(both.condition, "(value != 3) && (value < 0 || value > 2)");
}

}  // namespace generator
