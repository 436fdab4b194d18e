#include <gtest/gtest.h>

#include <set>

#include "Namesakes.h"

using namespace pyxo;

TEST(TypeIDTest, TellsNamesakesApart) {
  std::vector<TypeID> all = getNamesakes(), others = getOtherNamesakes();
  EXPECT_EQ(all, getNamesakes());
  all.insert(all.end(), others.begin(), others.end());
  EXPECT_EQ(std::set<TypeID>(all.begin(), all.end()).size(), all.size());
}
