// Lowers programs from one level to the next: replaces operations with regions by blocks and branches, and
// converts i32 values to i64 at the same time.

#include "RewritingTest.h"
#include "TimeLimit.h"
#include "pyxo/dialects/StructuralConversions.h"
#include "pyxo/dialects/func/FuncDialect.h"
#include "pyxo/dialects/func/FuncOps.h"

using namespace pyxo;
using dosk::ArrayRef;
using dosk::LogicalResult;
using dosk::SmallVector;
using dosk::success;

namespace {

/// Converts i32 to i64. Needs no materializations: after all operations are converted, no operation uses a
/// value of the old type.
struct WideningConverter : TypeConverter {
  WideningConverter() {
    addConversion([](Type type) { return type; });
    addConversion([](IntegerType type) -> Type {
      return type.getWidth() == 32 ? IntegerType::get(type.getContext(), 64) : type;
    });
  }
};

/// The base class of the patterns for operations with regions.
struct ControlFlowPattern : ConversionPattern {
  using ConversionPattern::ConversionPattern;
  using ConversionPattern::matchAndRewrite;

  /// Moves the operation and all operations behind it to a new block, which has an argument for each result
  /// of the operation.
  Block *splitBefore(Operation *op, ConversionPatternRewriter &rewriter) const {
    Block *after = rewriter.splitBlock(op->getBlock(), op);
    for (OpResult result : op->getResults())
      after->addArgument(getTypeConverter()->convertType(Value(result)), op->getLoc());
    return after;
  }

  /// Replaces a terminator by a branch with the same operands. If `isConditional` is set, the first operand
  /// is the condition of the branch.
  static void branch(Operation *end, bool isConditional, ArrayRef<Block *> successors,
                     ConversionPatternRewriter &rewriter) {
    rewriter.setInsertionPoint(end);
    // Nested operations are converted later, so some operands still have their old types. `getRemappedValues`
    // returns values of the new types for them.
    SmallVector<Value, 4> values;
    ASSERT_TRUE(succeeded(rewriter.getRemappedValues(end->getOperands(), values)));
    rewriter.create(end->getLoc(), isConditional ? "low.branch_if" : "low.branch", ValueRange(values), {}, {},
                    BlockRange(successors));
    rewriter.eraseOp(end);
  }
};

/// Lowers "high.if"(condition), which has a region for true and one for false. The terminators of both
/// regions pass the results.
struct IfLowering : ControlFlowPattern {
  IfLowering(const TypeConverter &converter, PYXOContext *context)
      : ControlFlowPattern(converter, "high.if", 1, context) {}
  using ControlFlowPattern::matchAndRewrite;
  LogicalResult matchAndRewrite(Operation *op, ArrayRef<Value> operands,
                                ConversionPatternRewriter &rewriter) const override {
    Block *before = op->getBlock(), *after = splitBefore(op, rewriter);
    SmallVector<Block *, 2> entries;
    for (Region &region : op->getRegions()) {
      entries.push_back(&region.front());
      branch(region.back().getTerminator(), /*isConditional=*/false, after, rewriter);
      rewriter.inlineRegionBefore(region, *before->getParent(), after);
    }
    rewriter.setInsertionPointToEnd(before);
    rewriter.create(op->getLoc(), "low.branch_if", operands, {}, {}, BlockRange(entries));
    rewriter.replaceOp(op, ValueRange(after->getArguments()));
    return success();
  }
};

/// Lowers "high.loop"(values), whose region receives the values as arguments. The region's terminator passes
/// a condition, which is true to continue, and the next values.
struct LoopLowering : ControlFlowPattern {
  LoopLowering(const TypeConverter &converter, PYXOContext *context)
      : ControlFlowPattern(converter, "high.loop", 1, context) {}
  using ControlFlowPattern::matchAndRewrite;
  LogicalResult matchAndRewrite(Operation *op, ArrayRef<Value> operands,
                                ConversionPatternRewriter &rewriter) const override {
    Region &region = op->getRegion(0);
    if (failed(rewriter.convertRegionTypes(&region, *getTypeConverter())))
      return dosk::failure();
    Block *before = op->getBlock(), *after = splitBefore(op, rewriter);
    Block *entry = &region.front();
    branch(region.back().getTerminator(), /*isConditional=*/true, {entry, after}, rewriter);
    rewriter.inlineRegionBefore(region, *before->getParent(), after);
    rewriter.setInsertionPointToEnd(before);
    rewriter.create(op->getLoc(), "low.branch", operands, {}, {}, BlockRange(entry));
    rewriter.replaceOp(op, ValueRange(after->getArguments()));
    return success();
  }
};

/// Lowers an operation by changing only its name and its types.
struct PlainLowering : ConversionPattern {
  PlainLowering(const TypeConverter &converter, PYXOContext *context, dosk::StringRef from,
                dosk::StringRef to)
      : ConversionPattern(converter, from, 1, context), to(to) {}
  using ConversionPattern::matchAndRewrite;
  LogicalResult matchAndRewrite(Operation *op, ArrayRef<Value> operands,
                                ConversionPatternRewriter &rewriter) const override {
    SmallVector<Type, 2> types;
    if (failed(getTypeConverter()->convertTypes(op->getResultTypes(), types)))
      return dosk::failure();
    rewriter.replaceOp(op, rewriter.create(op->getLoc(), to, operands, types));
    return success();
  }
  dosk::StringRef to;
};

class LoweringTest : public RewritingTest {
protected:
  LoweringTest() { context.getOrLoadDialect<func::FuncDialect>(); }

  void lower() {
    WideningConverter converter;
    ConversionTarget target(&context);
    target.setDialectAction({"high"}, ConversionTarget::LegalizationAction::Illegal);
    target.setDialectAction({"low", "builtin"}, ConversionTarget::LegalizationAction::Legal);
    target.addDynamicallyLegalOp<func::FuncOp>(
        [&](func::FuncOp function) { return converter.isSignatureLegal(function.getFunctionType()); });
    patterns.add<IfLowering, LoopLowering>(converter, &context);
    patterns.add<PlainLowering>(converter, &context, "high.add", "low.add");
    patterns.add<PlainLowering>(converter, &context, "high.return", "low.return");
    populateAnyFunctionOpInterfaceTypeConversionPattern(patterns, converter);
    ASSERT_TRUE(succeeded(applyFullConversion(module.get(), target, takePatterns())));
    ASSERT_TRUE(succeeded(verify(module.get())));
  }
};

/// Returns nested ifs and loops. Each if is the first operation of its block; each loop follows another
/// operation.
std::string nest(int depth, const std::string &value) {
  if (depth == 0)
    return "%r0 = \"high.add\"(" + value + ", " + value + ") : (i32, i32) -> i32\n";
  std::string name = std::to_string(depth), inner = "%r" + std::to_string(depth - 1);
  if (depth % 2)
    return "%r" + name + " = \"high.if\"(%c) ({\n" + nest(depth - 1, value) + "\"high.yield\"(" + inner +
           ") : (i32) -> ()\n}, {\n\"high.yield\"(" + value + ") : (i32) -> ()\n}) : (i1) -> i32\n";
  return "%s" + name + " = \"high.add\"(" + value + ", %n) : (i32, i32) -> i32\n%r" + name +
         " = \"high.loop\"(%s" + name + ") ({\n^bb0(%i" + name + ": i32):\n" + nest(depth - 1, "%i" + name) +
         "\"high.again\"(%c, " + inner + ") : (i1, i32) -> ()\n}) : (i32) -> i32\n";
}

TEST_F(LoweringTest, LowersNestedControlFlow) {
  constexpr int depth = 10;
  parse("func.func @f(%c: i1, %n: i32) {\n" + nest(depth, "%n") + "\"high.return\"(%r" +
        std::to_string(depth) + ") : (i32) -> ()\n}");
  lower();

  std::map<dosk::StringRef, int> counts;
  module->walk([&](Operation *op) {
    ++counts[op->getName().getStringRef()];
    for (Value operand : op->getOperands())
      EXPECT_FALSE(operand.getType() == i32);
  });
  // No casts are left.
  EXPECT_EQ(counts, (std::map<dosk::StringRef, int>{{"builtin.module", 1},
                                                    {"func.func", 1},
                                                    {"low.add", 1 + depth / 2},
                                                    {"low.branch", 2 * (depth / 2) + depth / 2},
                                                    {"low.branch_if", depth},
                                                    {"low.return", 1}}));
}

/// A terminator may have results, which its successors use. Each unconverted user gets a cast to the old type
/// in its own block.
TEST_F(LoweringTest, ReplacesTerminatorsWithResults) {
  struct CastingConverter : WideningConverter {
    CastingConverter() {
      addSourceMaterialization([](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
        return builder.create(location, "low.cast", inputs, type)->getResult(0);
      });
    }
  };
  struct InvokeLowering : ConversionPattern {
    InvokeLowering(const TypeConverter &converter, PYXOContext *context)
        : ConversionPattern(converter, "high.invoke", 1, context) {}
    using ConversionPattern::matchAndRewrite;
    LogicalResult matchAndRewrite(Operation *op, ArrayRef<Value> operands,
                                  ConversionPatternRewriter &rewriter) const override {
      Operation *lowered = rewriter.create(op->getLoc(), "low.invoke", operands, rewriter.getI64Type(), {},
                                           op->getSuccessors());
      rewriter.replaceOp(op, lowered);
      EXPECT_EQ(lowered->getBlock()->getTerminator(), lowered);
      return success();
    }
  };
  // A later conversion may replace the unregistered "x.hold" by an operation whose region has SSA dominance.
  // So each cast must precede its users in "x.hold", too.
  for (std::string holder : {"func.func @f() {", "\"x.hold\"() ({"}) {
    parse(holder + R"(
        %a = "high.number"() : () -> i32
        %b = "high.invoke"(%a)[^bb1, ^bb2] : (i32) -> i32
      ^bb1:
        "high.use"(%b) : (i32) -> ()
      ^bb2:
        "high.use"(%b) : (i32) -> ()
      })" +
          (holder[0] == 'f' ? "" : ") : () -> ()"));
    CastingConverter converter;
    ConversionTarget target(&context);
    patterns.add<PlainLowering>(converter, &context, "high.number", "low.number");
    patterns.add<InvokeLowering>(converter, &context);
    EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns())));
    EXPECT_EQ(outline(body().front().front().getRegion(0)), "number invoke | cast use | cast use");
  }
}

/// Each lowered loop splits the block that contains all later loops.
TEST_F(LoweringTest, LowersManyLoopsInLinearTime) {
  constexpr size_t count = 20'000;
  std::string text = "func.func @f(%c: i1, %n: i32) {\n";
  for (size_t i = 0; i < count; ++i)
    text += "%r" + std::to_string(i) + " = \"high.loop\"(%n) ({\n^bb0(%i: i32):\n" +
            "\"high.again\"(%c, %i) : (i1, i32) -> ()\n}) : (i32) -> i32\n";
  parse(text + "\"high.return\"(%n) : (i32) -> ()\n}");

  TimeLimit limit;
  lower();
  EXPECT_EQ(find("func")->getRegion(0).size(), 2 * count + 1);
}

}  // namespace
