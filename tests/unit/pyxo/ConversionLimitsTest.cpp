#include "CollectedErrors.h"
#include "DialectConversionTest.h"
#include "TimeLimit.h"
#include "pyxo/dialects/StructuralConversions.h"

using namespace pyxo;
using dosk::failure;
using dosk::LogicalResult;
using dosk::success;
using Action = ConversionTarget::LegalizationAction;

namespace {

/// Tests that patterns that never end are stopped, and that large programs take linear time.
using ConversionLimitsTest = DialectConversionTest;

/// A pattern with bounded recursion is applied again to its own results, until it fails. Other patterns are
/// never applied to their own results. If a pattern never ends, the conversion stops it and fails.
TEST_F(ConversionLimitsTest, StopsPatternsThatNeverEnd) {
  struct Counting : RewritePattern {
    Counting(PYXOContext *context, unsigned &count, unsigned limit)
        : RewritePattern("x.count", 1, context), count(count), limit(limit) {
      setHasBoundedRewriteRecursion();
    }
    LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override {
      if (count == limit)
        return failure();
      rewriter.modifyOpInPlace(op, [&] { op->setAttr("n", rewriter.getI64IntegerAttr(++count)); });
      return success();
    }
    unsigned &count;
    unsigned limit;
  };
  parse(R"("x.count"() : () -> ()  "x.same"() : () -> ())");
  std::string before = print();
  target.setDialectAction({"x"}, Action::Illegal);
  for (unsigned limit : {~0u, 5u}) {
    unsigned count = 0;
    patterns.add(std::make_unique<Counting>(&context, count, limit));
    addRenaming("x.same", "x.same");
    bool goesOn = limit == ~0u;
    EXPECT_EQ(succeeded(convert(applyPartialConversion)), !goesOn);
    EXPECT_EQ(count > 1000, goesOn);
    if (goesOn) {
      EXPECT_EQ(print(), before);
    }
    // In the next round, the target has no rule for the operations of dialect "x", so they may stay.
    target.setDialectAction({"x"}, Action::Dynamic);
  }
  EXPECT_EQ(find("count")->getAttrOfType<IntegerAttr>("n").getInt(), 5);
}

/// The pattern and the fold undo each other. The conversion stops them, whichever of them comes first.
TEST_F(ConversionLimitsTest, StopsPatternsThatUndoFolds) {
  struct Unfolding : RewritePattern {
    explicit Unfolding(PYXOContext *context) : RewritePattern("t.constant", 1, context) {
      setHasBoundedRewriteRecursion();
    }
    LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override {
      rewriter.replaceOp(op,
                         rewriter.create(op->getLoc(), "t.drop", {}, op->getResultTypes(), op->getAttrs()));
      return success();
    }
  };
  target.setDialectAction({"t"}, Action::Illegal);
  for (const char *name : {"constant", "drop"}) {
    parse("%a = \"t." + std::string(name) + "\"() {value = 1 : i32} : () -> i32");
    patterns.add<Unfolding>(&context);
    EXPECT_TRUE(failed(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), name);
  }
}

/// Each application of the pattern replaces a loop by its first iteration and a shorter loop, which uses the
/// converted result of that iteration.
TEST_F(ConversionLimitsTest, PeelsLoops) {
  constexpr int64_t count = 9'000;
  struct Peeling : ConversionPattern {
    Peeling(const TypeConverter &converter, PYXOContext *context)
        : ConversionPattern(converter, "x.loop", 1, context) {
      setHasBoundedRewriteRecursion();
    }
    using ConversionPattern::matchAndRewrite;
    LogicalResult matchAndRewrite(Operation *op, dosk::ArrayRef<Value> operands,
                                  ConversionPatternRewriter &rewriter) const override {
      int64_t left = op->getAttrOfType<IntegerAttr>("count").getInt();
      Operation *body = rewriter.create(op->getLoc(), "x.body", ValueRange(operands), operands[0].getType());
      if (left > 1)
        rewriter.create(op->getLoc(), "x.loop", body->getResults(), {},
                        rewriter.getNamedAttr("count", rewriter.getI64IntegerAttr(left - 1)));
      rewriter.eraseOp(op);
      return success();
    }
  };
  parse("%a = \"x.value\"() : () -> i32 \"x.loop\"(%a) {count = " + std::to_string(count) +
        "} : (i32) -> ()");
  target.setOpAction("x.loop", Action::Illegal);
  CastingConverter converter;
  patterns.add<Peeling>(converter, &context);
  TimeLimit limit;
  EXPECT_TRUE(succeeded(applyPartialConversion(module.get(), target, takePatterns())));
  EXPECT_EQ(body().front().size(), count + 2u);
}

/// If patterns fail in exponentially many combinations, or create operations for each other without end, the
/// conversion stops and reports an error.
TEST_F(ConversionLimitsTest, StopsAtItsLimits) {
  constexpr unsigned depth = 30;
  CollectedErrors errors(context);
  // Each pattern tries to convert its region, which fails because of the innermost operation.
  std::string nested = "\"x.illegal\"() : () -> ()";
  for (unsigned i = 0; i < depth; ++i)
    nested = "\"x.holder\"() ({" + nested + "}) : () -> ()";
  parse(nested);
  std::string before = print();
  target.setOpAction("x.illegal", Action::Illegal);
  target.setOpAction("x.holder", Action::Illegal);
  addPattern("x.holder", [&](Operation *op, PatternRewriter &rewriter) {
    return static_cast<ConversionPatternRewriter &>(rewriter).legalize(&op->getRegion(0));
  });
  EXPECT_TRUE(failed(applyPartialConversion(module.get(), target, takePatterns())));
  EXPECT_EQ(print(), before);

  // For each operation name, there are two ways to convert it to the next name. No pattern converts the last
  // name. The conversion must not try all 2^N combinations.
  parse(R"("x.0"() : () -> ())");
  for (unsigned i = 0; i < depth; ++i) {
    std::string from = "x." + std::to_string(i), to = "x." + std::to_string(i + 1);
    for (const auto &[start, end] : {std::pair(from, to), {from, from + "a"}, {from + "a", to}})
      addPattern(start, [end](Operation *op, PatternRewriter &rewriter) {
        rewriter.replaceOp(op, makeLike(op, end, rewriter));
        return success();
      });
    target.setOpAction(to, Action::Illegal);
    target.setOpAction(from + "a", Action::Illegal);
  }
  EXPECT_TRUE(failed(applyPartialConversion(module.get(), target, takePatterns())));

  parse(R"("x.long"() : () -> ())");
  target.setOpAction("x.long", Action::Illegal);
  struct Nesting : RewritePattern {
    explicit Nesting(PYXOContext *context) : RewritePattern("x.long", 1, context) {
      setDebugName("Nesting");
      setHasBoundedRewriteRecursion();
    }
    LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override {
      rewriter.replaceOp(op, makeLike(op, "x.long", rewriter));
      return success();
    }
  };
  patterns.add<Nesting>(&context);
  EXPECT_TRUE(failed(applyPartialConversion(module.get(), target, takePatterns())));
  EXPECT_EQ(errors,
            (std::vector<std::string>{
                "'x.holder' op needs more than 10000 patterns to be undone",
                "'x.0' op needs more than 10000 patterns to be undone",
                "'x.long' op is still not legal after 10000 patterns in a row, the last of them 'Nesting'",
            }));
}

/// Each value is replaced by two copies of the next value. So the first value stands for 2^60 values, and the
/// conversion must not create them all.
TEST_F(ConversionLimitsTest, DoesNotExpandAllNestedReplacements) {
  std::string text = "%0 = \"x.value\"() : () -> i32\n";
  for (int i = 1; i <= 60; ++i)
    text += "%" + std::to_string(i) + " = \"x.value\"() : () -> i32\n";
  text += "\"x.user\"(%0) : (i32) -> ()";
  parse(text);

  struct Split : ConversionPattern {
    Split(const TypeConverter &converter, PYXOContext *context)
        : ConversionPattern(converter, "x.value", 1, context) {}
    using ConversionPattern::matchAndRewrite;
    LogicalResult matchAndRewrite(Operation *op, dosk::ArrayRef<ValueRange>,
                                  ConversionPatternRewriter &rewriter) const override {
      Operation *next = op->getNextNode();
      if (next->getNumResults() == 0)
        return failure();
      const Value twice[] = {next->getResult(0), next->getResult(0)};
      rewriter.replaceOpWithMultiple(op, {ValueRange(twice)});
      return success();
    }
  };
  SplittingConverter converter;
  patterns.add<Split>(converter, &context);
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_TRUE(find("user")->getOperand(0).getDefiningOp()->getName().stripDialect() == "join");
}

/// The time of a conversion grows linearly with the size of the program, not quadratically.
TEST_F(ConversionLimitsTest, TakesLinearTime) {
  constexpr unsigned count = 50'000;
  std::string bodies, blocks;
  for (unsigned i = 0; i < count; ++i) {
    bodies += "\"x.body\"() ({ \"x.add\"(%a) : (i32) -> () }) : () -> ()\n";
    blocks += "^" + std::to_string(i) + "(%" + std::to_string(i) + ": i32): \"x.mark\"() : () -> ()\n";
  }
  CastingConverter converter;
  TimeLimit limit;
  parse("\"x.root\"() ({ ^0(%a: i32):\n" + bodies + "}) : () -> ()");
  addPattern("x.body", [](Operation *op, PatternRewriter &rewriter) {
    rewriter.eraseOp(op);
    return success();
  });
  patterns.add<FunctionConversion>(converter, &context, "x.root", [&](Operation *op, auto, auto &rewriter) {
    return rewriter.convertRegionTypes(&op->getRegion(0), converter);
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "root{}");

  // Each operation is replaced by its operand, which has another type.
  std::string copies = "%0 = \"x.value\"() : () -> i1\n";
  for (unsigned i = 1; i <= count; ++i)
    copies += "%" + std::to_string(i) + " = \"x.copy\"(%" + std::to_string(i - 1) + ") : (i" +
              std::to_string(i) + ") -> i" + std::to_string(i + 1) + "\n";
  parse(copies);
  addPattern("x.copy", [](Operation *op, PatternRewriter &rewriter) {
    rewriter.replaceOp(op, op->getOperands());
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "value");

  parse("\"x.root\"() ({\n" + blocks + "}) : () -> ()");
  addPattern("x.mark", [](Operation *op, PatternRewriter &rewriter) {
    Operation *root = op->getParentOp();
    rewriter.modifyOpInPlace(root, [&] { root->setAttr("last", rewriter.getUnitAttr()); });
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));

  // Each result of "x.pair" is replaced by two values from different blocks. Each result has a user in a
  // block of its own. These blocks come in reverse order: the first one uses the last result.
  std::string pairs, users;
  for (unsigned i = 0; i < count; ++i) {
    std::string user = std::to_string(count - 1 - i);
    pairs += "%" + std::to_string(i) + " = \"x.pair\"(%a, %b) : (i32, i32) -> i64\n";
    users += "\"x.branch\"()[^" + user + "] : () -> ()\n^" + user + ": ";
    users += "\"x.user\"(%" + user + ") : (i64) -> ()\n";
  }
  parse("\"x.root\"() ({ %a = \"x.value\"() : () -> i32 \"x.branch\"()[^b] : () -> ()\n" +
        ("^b: %b = \"x.value\"() : () -> i32\n" + pairs + users + "}) : () -> ()"));
  SplittingConverter splitting;
  patterns.add<FunctionConversion>(splitting, &context, "x.pair", [](Operation *op, auto, auto &rewriter) {
    rewriter.replaceAllUsesWith(op->getResult(0), ValueRange(op->getOperands()));
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
}

/// A value or a block may have many users. The conversion doesn't look at all of them for each user.
TEST_F(ConversionLimitsTest, ConvertsManyUsersInLinearTime) {
  constexpr unsigned count = 90'000;
  TimeLimit limit;
  // All operations use a value that is replaced by two values.
  struct Doubling : SplittingConverter {
    Doubling() {
      addConversion([](IntegerType type, dosk::SmallVectorImpl<Type> &results) -> ConversionResult {
        results.append(2, type);
        return success();
      });
    }
  } doubling;
  std::string uses = "%a = \"x.value\"() : () -> i32\n";
  for (unsigned i = 0; i < count; ++i)
    uses += "\"x.user\"(%a) : (i32) -> ()\n";
  parse(uses);
  patterns.add<FunctionConversion>(doubling, &context, "x.value", [&](Operation *op, auto, auto &rewriter) {
    rewriter.replaceOpWithMultiple(
        op, {ValueRange(rewriter.create(op->getLoc(), "x.pair", {}, {i32, i32})->getResults())});
    return success();
  });
  unsigned seen = 0;
  patterns.add<FunctionConversion>(doubling, &context, "x.user", [&](Operation *, auto operands, auto &) {
    seen += operands[0].size() == 2;
    return failure();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(seen, count);

  // All blocks branch to the last one, whose argument gets a new type.
  std::string successors, branches;
  for (unsigned i = 0; i < count; ++i) {
    successors += (i ? ", ^" : "^") + std::to_string(i);
    branches += "^" + std::to_string(i) + ": \"cf.br\"(%a)[^end] : (i32) -> ()\n";
  }
  parse("func.func @f(%a: i32) { \"x.switch\"()[" + successors + "] : () -> ()\n" + branches +
        "^end(%b: i32): \"x.end\"() : () -> () }");
  CastingConverter converter;
  cf::populateCFStructuralTypeConversionsAndLegality(converter, patterns, target);
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(find("end")->getBlock()->getArgument(0).getType(), Float32Type::get(&context));
}

}  // namespace
