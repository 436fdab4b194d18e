#include <gtest/gtest.h>

#include "EveryBuilder.h"
#include "pyxo/ir/Builders.h"
#include "test-dialect/TestDialect.h"

// Calls the builders of every operation class with arguments of the declared types: each `build`, and the
// `create` functions for it. The new operations must have consistent operand groups. Builders that infer
// result types, and those that a definition adds by `.builder`, are only compiled and linked. They may expect
// more, such as a value of a certain type.

using namespace pyxo;

namespace {

class EveryBuilderTest : public testing::Test {
public:
  EveryBuilderTest() {
    context.getOrLoadDialect<test::TestDialect>();
    for (int i = 0; i < 3; ++i)
      block.addArgument(i32, location);
    groups[0] = block.getArguments().take_front(1);
    groups[2] = block.getArguments().take_front(2);
  }

  /// Returns an argument of type `T` for a builder.
  template <class T>
  T make() {
    using Plain = std::remove_cvref_t<T>;
    if constexpr (std::is_same_v<Plain, Type> || std::is_same_v<Plain, IntegerType>)
      return i32;
    else if constexpr (std::is_same_v<Plain, FunctionType>)
      return builder.getFunctionType({}, {});
    else if constexpr (std::is_same_v<Plain, IntegerAttr>)
      return builder.getI32IntegerAttr(1);
    else if constexpr (std::is_same_v<Plain, AffineMap>)
      return AffineMap::getMultiDimIdentityMap(1, &context);
    else if constexpr (std::is_same_v<Plain, Value>)
      return block.getArgument(0);
    else if constexpr (std::is_same_v<Plain, ValueRange>)
      return block.getArguments().take_front(2);
    else if constexpr (std::is_same_v<Plain, dosk::ArrayRef<ValueRange>>)
      return groups;
    else if constexpr (std::is_same_v<Plain, TypeRange>)
      return dosk::ArrayRef<Type>(types);
    else if constexpr (std::is_same_v<Plain, Block *>)
      return &block;
    else if constexpr (std::is_same_v<Plain, Location>)
      return location;
    else if constexpr (std::is_same_v<Plain, dosk::SmallVectorImpl<std::unique_ptr<Region>>>)
      return std::move(regions);
    else if constexpr (std::is_reference_v<T>)
      return static_cast<T>(object<Plain>);
    else
      return T();
  }
  template <class T>
  static inline T object;

  /// Only checks that the calls compile and can be linked, because they may fail for arbitrary arguments.
  template <class X, class... Parameters>
  void checkCallCompiles() {
    static_assert(requires(OpBuilder & builder, ImplicitLocOpBuilder & located, OperationState & state) {
      X::build(builder, state, make<Parameters>()...);
      X::create(builder, location, make<Parameters>()...);
      X::create(located, make<Parameters>()...);
      X::create(located, location, make<Parameters>()...);
    });
    // Never true, but the compiler doesn't know this. So the program can only be linked if `build` exists.
    if (isCalled)
      X::create(builder, location, make<Parameters>()...);
  }

  template <class X, class... Parameters>
  void probe() {
    static_assert(requires(ImplicitLocOpBuilder & located) { X::create(located, make<Parameters>()...); });
    // Doesn't check the sizes of the operand groups if the caller must set them in a list of attributes.
    constexpr bool isGrouped = X::template hasTrait<OpTrait::AttrSizedOperandSegments>() &&
                               !(std::is_same_v<Parameters, dosk::ArrayRef<NamedAttribute>> || ...);
    check(X::create(builder, location, make<Parameters>()...), X::getOperationName(),
          isGrouped ? &OpTrait::AttrSizedOperandSegments<X>::verifyTrait : nullptr);
  }

private:
  void check(Operation *op, dosk::StringRef name, dosk::LogicalResult (*verifyGroups)(Operation *)) {
    ASSERT_TRUE(op) << name.str();
    EXPECT_TRUE(!verifyGroups || succeeded(verifyGroups(op))) << name.str();
    op->destroy();
  }

  volatile bool isCalled = false;
  PYXOContext context;
  OpBuilder builder{&context};
  Location location = builder.getUnknownLoc();
  ImplicitLocOpBuilder located{location, &context};
  IntegerType i32 = builder.getI32Type();
  Type types[2] = {i32, i32};
  Block block;
  dosk::SmallVector<std::unique_ptr<Region>> regions;
  ValueRange groups[3] = {};
};

/// Whether the class has a `build` function with exactly these parameters, and the two matching `create`
/// functions.
template <class X, class... Parameters>
constexpr bool isBuiltFrom = requires {
  static_cast<void (*)(OpBuilder &, OperationState &, Parameters...)>(&X::build);
  static_cast<X (*)(OpBuilder &, Location, Parameters...)>(&X::create);
  static_cast<X (*)(ImplicitLocOpBuilder &, Parameters...)>(&X::create);
};
template <class X>
constexpr bool isBuiltFromLists = isBuiltFrom<X, TypeRange, ValueRange, dosk::ArrayRef<NamedAttribute>>
    &&isBuiltFrom<X, TypeRange, ValueRange, const typename X::Properties &, dosk::ArrayRef<NamedAttribute>>;

// Patterns and other programs call these builders, so the parameter types must stay exactly the same.
using namespace test;
static_assert(isBuiltFrom<TerminatorOp> && isBuiltFrom<TestReturnOp> &&
              isBuiltFrom<TestReturnOp, ValueRange>);
static_assert(isBuiltFrom<RegionYieldOp> && isBuiltFrom<IllegalOpWithRegion>);
static_assert(isBuiltFrom<ILLegalOpF, Type> && isBuiltFrom<LegalOpB, Type>);
static_assert(isBuiltFrom<LegalOpC, Value> && isBuiltFrom<LegalOpD, Value>);
static_assert(isBuiltFrom<TestCastOp, Type, ValueRange> && isBuiltFrom<TestCreateMemrefOp, Type>);
static_assert(isBuiltFrom<TestDummyMemrefOp, Type, Value> && isBuiltFrom<TestMultiSlotAlloca, TypeRange>);
static_assert(isBuiltFrom<TestOpConstant, Type, Attribute> &&
              isBuiltFrom<TestTrackedValue, Value, StringAttr>);
static_assert(isBuiltFrom<TestReturnWithIgnoredValueOp, TypeRange, ValueRange, Value>);
static_assert(isBuiltFrom<ManyRegionsOp, TypeRange, unsigned> &&
              isBuiltFrom<ManyRegionsOp, dosk::SmallVectorImpl<std::unique_ptr<Region>> &&>);
static_assert(isBuiltFrom<MorvexBuildOp6, ValueRange, ValueRange> && isBuiltFrom<MorvexBuildOp7, bool>);
static_assert(isBuiltFrom<FormatVariadicOfVariadicOperand, TypeRange, dosk::ArrayRef<ValueRange>>);
static_assert(isBuiltFrom<TestPropPatternOp1, dosk::StringRef, int64_t, bool>);
static_assert(isBuiltFrom<TestPropPatternOp1, TypeRange, dosk::StringRef, int64_t, bool>);
static_assert(isBuiltFrom<PromisedInterfacesOp, Attribute, Value>);
static_assert(isBuiltFrom<TestOpWithNiceProperties, PropertiesWithCustomPrint>);
static_assert(
    isBuiltFrom<TestLocationDstOp, ValueRange, const EmptyProperties &, dosk::ArrayRef<NamedAttribute>>);
static_assert(isBuiltFromLists<ILLegalOpB> && isBuiltFromLists<OpWithEnum> && isBuiltFromLists<ManyArgsOp> &&
              isBuiltFromLists<OpO> && isBuiltFromLists<TestPropPatternOp2> &&
              isBuiltFromLists<TestReturnOp>);

TEST_F(EveryBuilderTest, CreatesConsistentOperations) { probeEveryBuilder(*this); }

}  // namespace
