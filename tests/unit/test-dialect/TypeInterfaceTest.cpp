/*
 * Checks where a call through a type interface ends up: in a method of the type, in a default of
 * the interface, or in a model that is attached to an existing type. The types under test belong
 * to a small dialect that the fixture loads into a new context for each test. Calls that print
 * emit remarks, which the fixture collects as strings, so a test can compare both their texts and
 * their order. The last test compares effect classes and needs no context.
 */
#include <gtest/gtest.h>

#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Context.h"
#include "pyxo/ir/Diagnostics.h"
#include "test-dialect/behaviour/Effects.h"
#include "test-dialect/interfaces/TestCyclicTypeInterfaceA.h"
#include "test-dialect/interfaces/TestExternalTypeInterface.h"
#include "test-dialect/interfaces/TestOptionallyImplementedTypeInterface.h"
#include "test-dialect/interfaces/TestTypeInterface.h"

using namespace pyxo;

namespace {

// Both types below use the plain `TypeStorage`, so they have no parameters and `get` needs only
// the context.
template <class Concrete, template <class> class... Traits>
using OwnType =
    pyxo::detail::StorageUserBase<Concrete, Type, TypeStorage, pyxo::detail::TypeUniquer, Traits...>;

/// Defines two of the three overloads of `printTypeC`. The interface provides the default for `float`.
struct Talker : OwnType<Talker, test::TestBaseTypeInterfacePrintTypeA::Trait,
                        test::TestBaseTypeInterfacePrintTypeB::Trait, test::TestTypeInterface::Trait> {
  static constexpr dosk::StringRef name = "own.talker";
  using Base::Base;
  // The text leaves out the type, unlike the texts of the defaults, so a remark shows which of the
  // two was called.
  void printTypeC(Location location) const { emitRemark(location) << "own"; }
  void printTypeC(Location location, int value) const { emitRemark(location) << "own " << value; }
};

// Decides at run time whether it counts as an implementation of the interface. The flag is static,
// so it outlives a test and applies to all contexts; a test must set it before it casts.
struct Undecided : OwnType<Undecided, TestOptionallyImplementedTypeInterface::Trait> {
  static constexpr dosk::StringRef name = "own.undecided";
  static inline bool answer = false;
  using Base::Base;
  bool getImplementsInterface() const { return answer; }
};

struct OwnDialect : Dialect {
  explicit OwnDialect(PYXOContext *context) : Dialect("own", context, TypeID::get<OwnDialect>()) {
    addTypes<Talker, Undecided>();
  }
  static constexpr dosk::StringRef getDialectNamespace() { return "own"; }
  // Writes nothing after the prefix of the dialect, which is why the expected remarks contain just
  // `!own.` for a type.
  void printType(Type, DialectAsmPrinter &) const override {}
};

/// Each overload of `getOverloadedValue` returns the number of its arguments, not counting the type.
struct CountingModel {
  static unsigned getBitwidthPlusArg(Type type, unsigned argument) {
    return type.getIntOrFloatBitWidth() + argument;
  }
  // Gets no type, unlike the methods with a `Type` parameter. The added 100 makes the result
  // distinct: an argument of 1 gives 101.
  static unsigned staticGetSomeValuePlusArg(unsigned argument) { return 100 + argument; }
  static unsigned getBitwidthPlusDoubleArgument(Type, unsigned argument) { return 2 * argument; }
  static unsigned staticGetArgument(unsigned argument) { return argument; }
  static unsigned getOverloadedValue(Type, unsigned) { return 1; }
  static unsigned getOverloadedValue(Type, unsigned, unsigned) { return 2; }
  static unsigned getOverloadedValue(Type, unsigned, unsigned, unsigned) { return 3; }
};

class TypeInterfaceTest : public testing::Test {
protected:
  TypeInterfaceTest() { context.getOrLoadDialect<OwnDialect>(); }

  // The order of the members matters: the context is created before the location and the handler
  // that use it, and destroyed after them. Likewise `remarks` must outlive the handler that fills
  // it.
  PYXOContext context;
  Location location = Builder(&context).getUnknownLoc();
  std::vector<std::string> remarks;
  ScopedDiagnosticHandler handler{context.getDiagEngine(), [this](Diagnostic &diagnostic) {
                                    remarks.push_back(diagnostic.str());
                                    return dosk::success();
                                  }};
};

TEST_F(TypeInterfaceTest, CallsReachTheRightOverloadOrDefault) {
  // The conversion to `Type` hides the class `Talker`, so the calls below have to go through the
  // interface.
  auto type = cast<test::TestTypeInterface>(Type(Talker::get(&context)));
  type.printTypeA(location);
  type.printTypeB(location);
  type.printTypeC(location);
  // The type of the argument selects the overload: the int -5 reaches the type's own method, and
  // the float 0.5 reaches the default.
  type.printTypeC(location, -5);
  type.printTypeC(location, 0.5f);
  // The second call is made on the result of the first, so this line adds two equal remarks.
  EXPECT_EQ(type.printTypeRet(location).printTypeRet(location), type);
  test::TestBaseTypeInterfacePrintTypeB(type).printTypeA(location);
  std::vector<std::string> expected = {
      "!own. - TestA",   "!own. - TestB",   "own",          "own -5", "!own. - 0.5 - Float TestC",
      "!own. - TestRet", "!own. - TestRet", "!own. - TestA"};
  EXPECT_EQ(remarks, expected);
}

TEST_F(TypeInterfaceTest, CastsAskTheTypeWhetherItImplementsTheInterface) {
  Type type = Undecided::get(&context);
  Undecided::answer = false;
  EXPECT_FALSE(dyn_cast<TestOptionallyImplementedTypeInterface>(type));
  EXPECT_FALSE(isa<TestOptionallyImplementedTypeInterface>(type));
  // This holds even while the type answers no, so it can't replace a cast as a test of whether the
  // methods may be used.
  EXPECT_TRUE(type.hasPromiseOrImplementsInterface<TestOptionallyImplementedTypeInterface>());
  // The same type object now gives the opposite result, so casts must not remember an earlier
  // answer.
  Undecided::answer = true;
  EXPECT_TRUE(dyn_cast<TestOptionallyImplementedTypeInterface>(type));
  EXPECT_TRUE(isa<TestOptionallyImplementedTypeInterface>(type));
}

TEST_F(TypeInterfaceTest, AttachedModelsImplementAllOverloads) {
  // The model must be attached before the cast, which would otherwise find no implementation. It
  // applies to integers of all widths, but only in this test's context.
  TestExternalTypeInterface::attachModel<IntegerType, CountingModel>(&context);
  auto type = cast<TestExternalTypeInterface>(Type(IntegerType::get(&context, 8)));
  // The model receives the 8-bit integer as its first argument, so this is 8 + 1.
  EXPECT_EQ(type.getBitwidthPlusArg(1), 9u);
  EXPECT_EQ(type.staticGetSomeValuePlusArg(1), 101u);
  EXPECT_EQ(type.getOverloadedValue(0), 1u);
  EXPECT_EQ(type.getOverloadedValue(0, 0), 2u);
  EXPECT_EQ(type.getOverloadedValue(0, 0, 0), 3u);
}

// Declaring `printTypeC` here hides all inherited overloads of that name. The using declaration
// brings back the one for `float`, which this model doesn't define.
struct TalkingModel : test::TestTypeInterface::Defaults {
  using Defaults::printTypeC;
  static void printTypeC(Type, Location) {}
  static void printTypeC(Type, Location, int) {}
};

TEST_F(TypeInterfaceTest, AModelNeedsTheBaseInterfacesFirst) {
  // The statement runs in a child process, so this process and its context survive. The extra
  // parentheses keep the macro from splitting the call at the comma between the template
  // arguments.
  EXPECT_DEATH(
      (test::TestTypeInterface::attachModel<IntegerType, TalkingModel>(&context)),
      "attach 'test::TestBaseTypeInterfacePrintTypeA' before 'test::TestTypeInterface', which builds "
      "on it");
}

TEST(TestEffectsTest, EffectFamiliesAreDistinct) {
  EXPECT_TRUE(TestEffects::Effect::classof(SideEffects::Effect::get<TestEffects::Concrete>()));
  // Membership is checked in both directions, since a `classof` that accepted everything would
  // pass the first check.
  EXPECT_FALSE(TestEffects::Effect::classof(MemoryEffects::Read::get()));
  EXPECT_FALSE(MemoryEffects::Effect::classof(SideEffects::Effect::get<TestEffects::Concrete>()));
}

}  // namespace
