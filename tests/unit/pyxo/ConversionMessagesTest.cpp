/*
 * Runs conversions that are bound to fail and compares, word for word, the texts they leave
 * behind. Two channels are kept apart: reasons, which go to `config.notifyCallback` while patterns
 * are tried, and errors, which `CollectedErrors` gathers. The target, the patterns and the config
 * belong to the fixture, so loops add their patterns again in each round. The callbacks refer to
 * local vectors, which must live until the conversion has ended.
 */
#include "CollectedErrors.h"
#include "DialectConversionTest.h"
#include "pyxo/dialects/StructuralConversions.h"

using namespace pyxo;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::success;
using Action = ConversionTarget::LegalizationAction;

namespace {

/// Tests the errors, and the reasons why a pattern doesn't match.
using ConversionMessagesTest = DialectConversionTest;

TEST_F(ConversionMessagesTest, ReportsWhyAPatternDoesNotMatch) {
  // Overrides just the overload that takes one value per operand. Once the operand has become two
  // values, they can't be passed to it, so the pattern is turned down.
  struct OneToOne : ConversionPattern {
    explicit OneToOne(PYXOContext *context) : ConversionPattern("x.user", 1, context) {
      setDebugName("OneToOne");
    }
    using ConversionPattern::matchAndRewrite;
    LogicalResult matchAndRewrite(Operation *, dosk::ArrayRef<Value>,
                                  ConversionPatternRewriter &) const override {
      return success();
    }
  };
  parse(R"(%0 = "x.value"() : () -> i32  "x.user"(%0) : (i32) -> ())");
  addPattern("x.value", [](Operation *op, PatternRewriter &rewriter) {
    Operation *pair =
        rewriter.create(op->getLoc(), "x.pair", {}, {op->getResult(0).getType(), rewriter.getI1Type()});
    // The lambda receives the base class, but `replaceOpWithMultiple` belongs to the derived
    // rewriter that the conversion passes. The list has one entry per result: here a single entry
    // of two values, i32 and i1.
    static_cast<ConversionPatternRewriter &>(rewriter).replaceOpWithMultiple(
        op, {ValueRange(pair->getResults())});
    return success();
  });
  patterns.add<OneToOne>(&context);
  std::vector<std::string> reasons;
  config.notifyCallback = [&](Diagnostic &reason) { reasons.push_back(reason.str()); };
  // No type converter turns the two values back into one, so the conversion undoes all changes.
  EXPECT_TRUE(failed(convert(applyPartialConversion)));
  EXPECT_EQ(reasons, std::vector<std::string>{"pattern 'OneToOne' does not support 1:N conversion"});
  EXPECT_EQ(outline(), "value user");
}

/// Each case is a frequent mistake in a conversion, with the reason that the callback receives.
TEST_F(ConversionMessagesTest, ExplainsFrequentMistakes) {
  // Compiles without a `matchAndRewrite` of its own, so the omission shows up only when the
  // conversion runs.
  struct Unfinished : ConversionPattern {
    explicit Unfinished(PYXOContext *context) : ConversionPattern("x.value", 1, context) {}
  };
  TypeConverter converter;
  // Only floats have a rule. i32 has none, which is why the cases that use `converter` fail.
  converter.addConversion([](FloatType type) -> Type { return type; });
  // Builds a pattern that swaps an operation for one called `name`, with the same result types but
  // no operands or regions. A `builtin.module` made this way lacks the region it must have.
  auto create = [](dosk::StringRef name) {
    return [name](Operation *op, PatternRewriter &rewriter) {
      rewriter.replaceOp(op, rewriter.create(op->getLoc(), name, {}, op->getResultTypes()));
      return success();
    };
  };
  const struct {
    std::function<void()> addPatterns;
    const char *reason;
  } cases[] = {
      {[&] { addPattern("x.value", create("x.other")); }, "pattern 'P' leaves 'x.other' illegal"},
      {[&] { addPattern("x.value", create("builtin.module")); },
       "pattern 'P' leaves 'builtin.module' invalid: 'builtin.module' op expected 1 region, but had 0"},
      {[&] { addPattern("x.value", [](Operation *, PatternRewriter &) { return success(); }); },
       "pattern 'P' leaves 'x.value' illegal"},
      {[&] { addConversion(converter, "x.user", "x.new"); },
       "pattern 'P' can't convert operand #0 of type i32"},
      {[&] { patterns.add<Unfinished>(&context); }, "the pattern doesn't override 'matchAndRewrite'"},
      {[&] { populateAnyFunctionOpInterfaceTypeConversionPattern(patterns, converter); },
       "the type converter can't convert all types of the function"},
      {[&] { populateCallOpTypeConversionPattern(patterns, converter); },
       "the type converter can't convert all result types"},
  };
  // These rules hold for all cases. A case has patterns for just one kind of operation, so others
  // stay illegal without a pattern. They add no reason: each list below has a single entry.
  for (const char *name : {"x.value", "x.other", "x.user", "func.func", "func.call"})
    target.setOpAction(name, Action::Illegal);
  for (const auto &[addPatterns, reason] : cases) {
    parse(R"(%0 = "x.value"() : () -> i32  "x.user"(%0) : (i32) -> ()
             func.func @f() -> i32  %1 = func.call @f() : () -> i32)");
    std::vector<std::string> reasons;
    config.notifyCallback = [&](Diagnostic &given) { reasons.push_back(given.str()); };
    addPatterns();
    patterns.getNativePatterns().front()->setDebugName("P");
    EXPECT_TRUE(failed(convert(applyPartialConversion)));
    EXPECT_EQ(reasons, std::vector<std::string>{reason});
  }
}

/// A pattern that creates the kind of operation that it converts must say that this comes to an end.
TEST_F(ConversionMessagesTest, ExplainsWhyAPatternIsNotRepeated) {
  parse(R"("x.loop"() : () -> ())");
  target.setOpAction("x.loop", Action::Illegal);
  addRenaming("x.loop", "x.loop");
  patterns.getNativePatterns().front()->setDebugName("P");
  std::vector<std::string> reasons;
  config.notifyCallback = [&](Diagnostic &reason) { reasons.push_back(reason.str()); };
  EXPECT_TRUE(failed(convert(applyPartialConversion)));
  // P turns x.loop into another x.loop. It isn't applied to this product, which gives the first
  // reason. So the product stays illegal, which undoes the first match and gives the second.
  EXPECT_EQ(
      reasons,
      (std::vector<std::string>{
          "pattern 'P' needs setHasBoundedRewriteRecursion() to be applied to operations that it created",
          "pattern 'P' leaves 'x.loop' illegal"}));
}

/// If a pattern matched but was undone, the error states the reason. It doesn't claim that a pattern is
/// missing.
TEST_F(ConversionMessagesTest, ReportsWhyAMatchWasUndone) {
  CollectedErrors errors(context);
  std::vector<std::string> reasons;
  config.notifyCallback = [&](Diagnostic &reason) { reasons.push_back(reason.str()); };
  // Turns integers into f32 and keeps other types. It adds no materialization, so a value that
  // stays i32 can't be passed on as f32.
  struct Converter : TypeConverter {
    Converter() {
      addConversion([](Type type) { return type; });
      addConversion([](IntegerType type) { return Float32Type::get(type.getContext()); });
    }
  } converter;
  target.setOpAction("x.user", Action::Illegal);
  for (bool isMany : {false, true}) {
    parse(R"(%0 = "x.value"() : () -> i32  "x.user"(%0) : (i32) -> ())");
    if (isMany)
      addPattern("x.value", [](Operation *op, PatternRewriter &rewriter) {
        Operation *part = rewriter.create(op->getLoc(), "x.part", {}, rewriter.getI1Type());
        SmallVector<Value, 0> parts(10'001, part->getResult(0));
        static_cast<ConversionPatternRewriter &>(rewriter).replaceOpWithMultiple(op, {ValueRange(parts)});
        return success();
      });
    addConversion(converter, "x.user", "x.new");
    patterns.getNativePatterns().back()->setDebugName("P");
    config.buildMaterializations = !isMany;
    EXPECT_TRUE(failed(applyPartialConversion(module.get(), target, takePatterns(), config)));
  }
  std::string reason = "a pattern for it needs f32, which can't be made from i32";
  // Both rounds add to the same list. In the first, P matched and was undone, so its reason also
  // appears in the error. In the second, P never matched, and the error just says that no pattern
  // helps.
  EXPECT_EQ(reasons, (std::vector<std::string>{reason, "pattern 'P' can't convert operand #0 of type i32"}));
  EXPECT_EQ(errors, (std::vector<std::string>{"'x.user' op is illegal, and " + reason,
                                              "'x.user' op is illegal, and no pattern makes it legal"}));
}

/// In a full conversion, the target must have a rule for each operation that patterns create.
TEST_F(ConversionMessagesTest, NamesTheProductThatTheTargetLacks) {
  CollectedErrors errors(context);
  for (const auto &[product, state] : {std::pair("x.new", "unknown to the target"), {"x.bad", "illegal"}}) {
    parse(R"("x.old"() : () -> ())");
    // A full conversion needs a rule for the module too, or the error might not be about x.old.
    target.setOpAction("builtin.module", Action::Legal);
    target.setOpAction("x.old", Action::Illegal);
    target.setOpAction("x.bad", Action::Illegal);
    addRenaming("x.old", product);
    patterns.getNativePatterns().back()->setDebugName("P");
    errors.clear();
    EXPECT_TRUE(failed(applyFullConversion(module.get(), target, takePatterns(), config)));
    EXPECT_EQ(errors, std::vector<std::string>{"'x.old' op is illegal, and pattern 'P' leaves '" +
                                               std::string(product) + "' " + state});
  }
}

}  // namespace
