#include <gtest/gtest.h>

#include <set>

#include "Namesakes.h"

using namespace pyxo;

TEST(TypeIDTest, ClassesOfTheSameNameDiffer) {
  std::vector<TypeID> all = getNamesakes(), others = getOtherNamesakes();
  EXPECT_EQ(all, getNamesakes());
  all.insert(all.end(), others.begin(), others.end());
  EXPECT_EQ(std::set<TypeID>(all.begin(), all.end()).size(), all.size());
}

/// The library of a class may be unloaded, together with the text of the class name. So the name must be
/// copied.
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
