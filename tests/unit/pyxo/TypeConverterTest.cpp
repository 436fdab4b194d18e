/*
 * Tests how a type converter chooses among its rules, for single types, values, argument lists and
 * materializations. The fixture registers overlapping rules whose order matters: the converter
 * asks the newest one first and goes on to older ones while a rule declines. The tests then
 * compare the converted types, or the values that stand for them, with what this order must give.
 */
#include "pyxo/rewrite/TypeConverter.h"

#include <gtest/gtest.h>

using namespace pyxo;

namespace {

/// The converter drops i8, splits i16 into two i1, refuses i32, and keeps other integer types. It converts
/// f32 to i64. For the type i64 alone, it returns i64. For a value of type i64, it returns i5, because it has
/// another function that takes a `Value`. There is no function for f64.
class TypeConverterTest : public testing::Test {
protected:
  using List = dosk::SmallVector<Type>;
  using Result = TypeConverter::ConversionResult;

  TypeConverterTest() {
    // The oldest rule, which is reached for an integer type when the newer ones decline.
    converter.addConversion([](IntegerType type) { return type; });
    // Calls the converter again, with a type and not a value, so the answer is i64 and not i5.
    converter.addConversion([this](Float32Type) { return converter.convertType(getInteger(64)); });
    converter.addConversion([this](IntegerType type, dosk::SmallVectorImpl<Type> &results) -> Result {
      switch (type.getWidth()) {
      case 8:
        // Success without results means that the type is dropped.
        return dosk::success();
      case 16:
        results.push_back(getInteger(1));
        results.push_back(getInteger(1));
        return dosk::success();
      case 32:
        // The result is added before the failure on purpose: the caller must still get an empty
        // list. A failure also ends the search, so the older rule can't keep i32.
        results.push_back(type);
        return dosk::failure();
      default:
        // Declines after adding i7. The converter must discard it, or i64 would become i7 and i64.
        results.push_back(getInteger(7));
        return std::nullopt;
      }
    });
    converter.addConversion([this](Value value) -> std::optional<Type> {
      return value.getType() == getInteger(64) ? std::optional<Type>(getInteger(5)) : std::nullopt;
    });
  }

  Type getInteger(unsigned width) { return IntegerType::get(&context, width); }

  PYXOContext context;
  Builder builder{&context};
  TypeConverter converter;
};

TEST_F(TypeConverterTest, TriesTheNewestRuleFirst) {
  struct {
    Type type;
    bool converts;
    List results;
  } cases[] = {
      {getInteger(8), true, {}},
      {getInteger(16), true, {getInteger(1), getInteger(1)}},
      {getInteger(32), false, {}},
      {getInteger(64), true, {getInteger(64)}},
      {builder.getF32Type(), true, {getInteger(64)}},
      {builder.getF64Type(), false, {}},
  };
  for (const auto &[type, converts, expected] : cases) {
    List results;
    EXPECT_EQ(succeeded(converter.convertType(type, results)), converts);
    EXPECT_EQ(results, expected);
    // The overload for a single type returns null unless there is exactly one result, so both i8
    // (none) and i16 (two) give null.
    EXPECT_EQ(converter.convertType(type), expected.size() == 1 ? expected.front() : Type());
    // A type is legal if it converts to just itself. So f32 is not legal, although its conversion
    // succeeds.
    EXPECT_EQ(converter.isLegal(type), expected == List{type});
  }
}

TEST_F(TypeConverterTest, ValuesHaveRulesOfTheirOwn) {
  Block block;
  Value value = block.addArgument(getInteger(64), builder.getUnknownLoc());
  Value other = block.addArgument(getInteger(3), builder.getUnknownLoc());
  EXPECT_EQ(converter.convertType(value), getInteger(5));
  EXPECT_FALSE(converter.isLegal(value));
  // The rule for values declines i3, so the rules for types decide and keep it.
  EXPECT_TRUE(converter.isLegal(other));
}

TEST_F(TypeConverterTest, MapsArguments) {
  TypeConverter::SignatureConversion signature(3);
  List types{getInteger(8), getInteger(16), getInteger(3)};
  ASSERT_TRUE(succeeded(converter.convertSignatureArgs(TypeRange(types), signature)));
  EXPECT_EQ(List(signature.getConvertedTypes()), List({getInteger(1), getInteger(1), getInteger(3)}));
  // The i8 takes no inputs, the i16 takes inputs 0 and 1, and so the i3 begins at input 2.
  EXPECT_EQ(signature.getArgument(0).inputCount, 0u);
  EXPECT_EQ(signature.getArgument(1).inputCount, 2u);
  EXPECT_EQ(signature.getArgument(2).firstInput, 2u);
  List refused{getInteger(3), getInteger(32)};
  EXPECT_TRUE(failed(converter.convertSignatureArgs(TypeRange(refused), signature)));
  EXPECT_DEATH(signature.addInputs(3, {}), "a signature conversion for 3 arguments has no argument #3");
}

TEST_F(TypeConverterTest, MaterializesByTheNewestRuleThatApplies) {
  Block block;
  Value first = block.addArgument(getInteger(1), builder.getUnknownLoc());
  Value second = block.addArgument(getInteger(2), builder.getUnknownLoc());
  OpBuilder place(&context);
  auto source = [&](Type type) {
    return converter.materializeSourceConversion(place, builder.getUnknownLoc(), type, {});
  };
  // Without any rule, the result is a null value.
  EXPECT_FALSE(source(getInteger(1)));
  converter.addSourceMaterialization([=](OpBuilder &, Type, ValueRange, Location) { return first; });
  // This newer rule declines by returning a null value, so a request for i1 falls through to the
  // older rule, which accepts every type.
  converter.addSourceMaterialization([=](OpBuilder &, Type type, ValueRange, Location) {
    return type == second.getType() ? second : Value();
  });
  EXPECT_EQ(source(getInteger(1)), first);
  EXPECT_EQ(source(getInteger(2)), second);
}

}  // namespace
