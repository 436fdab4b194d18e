#include "tests/instances/Names.h"
#include "tests/unit/pyxo/SmallDialect.h"

// Tests operation classes whose members have names that generated code also uses.

using namespace pyxo;

namespace {

/// Generated classes have a member `description`, too, but of another type.
struct HelloOp : SmallOp<HelloOp> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.hello"; }
  static constexpr dosk::StringRef description = "Says hello.";
};

using MemberNamesTest = SmallDialectTest<HelloOp>;

TEST_F(MemberNamesTest, HandwrittenClassesCanHaveADescription) {
  auto hello = builder.create<HelloOp>(location);
  EXPECT_TRUE(hello->isRegistered());
  hello->destroy();
}

TEST_F(MemberNamesTest, SettersChangeAPropertyNamedLikeTheirParameter) {
  terse::PropertyNames::Properties properties;
  properties.setNewValue(4);
  EXPECT_EQ(properties.getNewValue(), 4);
}

}  // namespace
