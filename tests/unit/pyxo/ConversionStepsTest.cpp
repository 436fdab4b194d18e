#include "DialectConversionTest.h"

using namespace pyxo;
using dosk::success;
using Action = ConversionTarget::LegalizationAction;

namespace {

/// Tests values and users whose types change in several steps.
using ConversionStepsTest = DialectConversionTest;

/// The type of a value may change in several steps: from i8 to i16, i32 and i64, with a pattern for each
/// step. In the end, no casts are needed, so the converter doesn't create any.
TEST_F(ConversionStepsTest, ConvertsTypesInSeveralSteps) {
  struct Widening : TypeConverter {
    Widening() {
      addConversion([](IntegerType type) {
        return IntegerType::get(type.getContext(), std::min(2 * type.getWidth(), 64u));
      });
    }
  } converter;
  target.setLegalityCallback([&](Operation *op) { return converter.isLegal(op); });
  const char *value = R"(%a = "x.value"() : () -> i8)", *copy = R"(%b = "x.copy"(%a) : (i8) -> i8)",
             *user = R"("x.user"(%b) : (i8) -> ())";
  for (std::string program : {std::string(value) + copy + user, std::string(user) + copy + value}) {
    parse(program);
    for (const char *name : {"x.value", "x.copy", "x.user"})
      for (int step = 0; step < 3; ++step)
        addConversion(converter, name, name);
    EXPECT_TRUE(succeeded(applyFullConversion(module.get(), target, takePatterns(), config)));
    EXPECT_EQ(find("user")->getOperand(0), find("copy")->getResult(0));
    EXPECT_EQ(find("copy")->getOperand(0), find("value")->getResult(0));
  }
}

/// A loop and the operation in it are converted in two steps, from i8 to i16 and i32. The loop's pattern
/// converts the operation before the loop's argument, so the operation first needs casts. In the end, it
/// needs none.
TEST_F(ConversionStepsTest, ConvertsLoopsInSeveralSteps) {
  struct Widening : TypeConverter {
    Widening() {
      addConversion(
          [](IntegerType type) { return IntegerType::get(type.getContext(), 2 * type.getWidth()); });
      addTargetMaterialization([](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
        bool isStep = type.getIntOrFloatBitWidth() == 2 * inputs[0].getType().getIntOrFloatBitWidth();
        return isStep ? builder.create(location, "x.cast", inputs, type)->getResult(0) : Value();
      });
    }
  } converter;
  parse(R"("x.loop"() ({ ^0(%i: i8): "x.one"(%i) : (i8) -> () }) : () -> ())");
  for (const char *name : {"x.loop", "x.again", "x.one", "x.two"})
    target.setOpAction(name, Action::Illegal);
  addConversion(converter, "x.one", "x.two");
  addConversion(converter, "x.two", "x.three");
  for (auto [from, to] : {std::pair("x.loop", "x.again"), std::pair("x.again", "x.done")})
    patterns.add<FunctionConversion>(
        converter, &context, from,
        [&converter, to = to](Operation *op, dosk::ArrayRef<ValueRange>,
                              ConversionPatternRewriter &rewriter) {
          OperationState state(op->getLoc(), to);
          rewriter.inlineRegionBefore(op->getRegion(0), *state.addRegion(), nullptr);
          Region &body = rewriter.create(state)->getRegion(0);
          rewriter.eraseOp(op);
          return success(succeeded(rewriter.legalize(&body)) &&
                         succeeded(rewriter.convertRegionTypes(&body, converter)));
        });
  EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns(), config)));
  EXPECT_EQ(outline(), "done{three}");
}

/// A user is converted in two stages, each with a converter of its own. The casts of both must stay: the
/// first may extend the sign, and the second fill up with zeros.
TEST_F(ConversionStepsTest, KeepsTheCastsOfEachConverter) {
  struct Widening : TypeConverter {
    explicit Widening(unsigned from) {
      addConversion([from](IntegerType type) -> Type {
        return type.getWidth() == from ? IntegerType::get(type.getContext(), 2 * from) : type;
      });
      addTargetMaterialization(
          [](OpBuilder &builder, Type type, ValueRange inputs, Location location) -> Value {
            return builder.create(location, "x.extend", inputs, type)->getResult(0);
          });
    }
  } first(8), second(16);
  parse(R"(%a = "x.value"() : () -> i8 "x.one"(%a) : (i8) -> ())");
  target.setOpAction("x.one", Action::Illegal);
  target.setOpAction("x.two", Action::Illegal);
  addConversion(first, "x.one", "x.two");
  addConversion(second, "x.two", "x.three");
  EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns(), config)));
  EXPECT_EQ(outline(), "value extend extend three");
}

/// A user is converted from i8 to i16, to i32, and back to i8, but its operand is not converted. The casts of
/// all three steps must stay, because each may change the value.
TEST_F(ConversionStepsTest, KeepsTheCastOfEachStep) {
  struct Turning : CastingConverter {
    Turning() {
      addConversion([](IntegerType type) {
        return IntegerType::get(type.getContext(), type.getWidth() == 32 ? 8 : 2 * type.getWidth());
      });
    }
  } converter;
  parse(R"(%a = "x.value"() : () -> i8 "x.one"(%a) : (i8) -> ())");
  for (const char *name : {"x.one", "x.two", "x.three"})
    target.setOpAction(name, Action::Illegal);
  addConversion(converter, "x.one", "x.two");
  addConversion(converter, "x.two", "x.three");
  addConversion(converter, "x.three", "x.four");
  EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns(), config)));
  EXPECT_EQ(outline(), "value cast cast cast four");
}

/// A value is converted from i8 to i64 at once, but its user in three steps. The casts of these steps must
/// stay, because the value never had the types in between: the first step may convert an integer to a float.
TEST_F(ConversionStepsTest, KeepsCastsToTypesThatTheValueNeverHad) {
  struct Widening : CastingConverter {
    Widening(unsigned from, unsigned to) {
      addConversion([=](IntegerType type) -> Type {
        return type.getWidth() == from ? IntegerType::get(type.getContext(), to) : type;
      });
    }
  } whole(8, 64), first(8, 16), second(16, 32), third(32, 64);
  for (const char *name : {"x.value", "x.one", "x.two", "x.three"})
    target.setOpAction(name, Action::Illegal);
  const std::string value = R"(%a = "x.value"() : () -> i8 )", user = R"("x.one"(%a) : (i8) -> () )";
  for (const std::string &program : {value + user, user + value}) {
    parse(program);
    addConversion(whole, "x.value", "x.wide");
    addConversion(first, "x.one", "x.two");
    addConversion(second, "x.two", "x.three");
    addConversion(third, "x.three", "x.four");
    EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns(), config)));
    unsigned casts = 0;
    for (Operation *op = getProducer(find("four")); op != find("wide"); op = getProducer(op))
      ++casts;
    EXPECT_EQ(casts, 3u);
  }
}

}  // namespace
