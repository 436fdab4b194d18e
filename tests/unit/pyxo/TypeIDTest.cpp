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

/// The library of a class may be unloaded, and its name with it.
TEST(TypeIDTest, KeepsTheNamesOfClasses) {
  struct Loaded : std::type_info {
    explicit Loaded(const char *name) : std::type_info(name) {}
  };
  std::string name = "6Plugin";
  Loaded first(name.c_str()), second("6Plugin");
  TypeID identity = detail::FallbackTypeIDResolver::registerImplicitTypeID(first);
  name[1] = '-';
  EXPECT_EQ(detail::FallbackTypeIDResolver::registerImplicitTypeID(second), identity);
}
