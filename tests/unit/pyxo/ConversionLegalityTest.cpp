#include "DialectConversionTest.h"
#include "pyxo/ir/BuiltinLocations.h"

using namespace pyxo;
using dosk::failure;
using dosk::LogicalResult;
using dosk::success;
using Action = ConversionTarget::LegalizationAction;

namespace {

/// Tests which operations are converted, and which patterns are tried on them.
using ConversionLegalityTest = DialectConversionTest;

TEST_F(ConversionLegalityTest, UsesTheMostSpecificLegalityRule) {
  parse(R"("a.one"() : () -> ()  "a.two"() : () -> ()  "b.three"() : () -> ())");
  auto judge = [&](const char *name) { return target.getLegality(find(name)); };
  using Legality = ConversionTarget::Legality;
  EXPECT_EQ(judge("one"), Legality::Unknown);
  target.setLegalityCallback([](Operation *op) {
    return op->getName().getDialectNamespace() == "b" ? std::optional<bool>(true) : std::nullopt;
  });
  EXPECT_EQ(judge("one"), Legality::Unknown);
  EXPECT_EQ(judge("three"), Legality::Legal);
  target.setDialectAction({"a", "b"}, Action::Illegal);
  EXPECT_EQ(judge("three"), Legality::Illegal);
  target.setOpAction("a.two", Action::Legal);
  EXPECT_EQ(judge("one"), Legality::Illegal);
  EXPECT_EQ(judge("two"), Legality::Legal);
  target.addDynamicallyLegalOp("a.two", [](Operation *) { return false; });
  EXPECT_EQ(judge("two"), Legality::Illegal);
  // If a rule has no answer, the next more general rule decides.
  target.addDynamicallyLegalOp("a.two", [](Operation *) { return std::nullopt; });
  EXPECT_EQ(judge("two"), Legality::Illegal);
  target.setDialectAction({"a"}, Action::Dynamic);
  target.setLegalityCallback([](Operation *) { return true; });
  EXPECT_EQ(judge("two"), Legality::Legal);
}

/// A pattern with bounded recursion may create its own root operation again, also inside other operations.
TEST_F(ConversionLegalityTest, AppliesBoundedPatternsToTheirProducts) {
  struct Peeling : RewritePattern {
    Peeling(PYXOContext *context, int64_t step) : RewritePattern("x.parallel", 1, context), step(step) {
      setHasBoundedRewriteRecursion();
    }
    LogicalResult matchAndRewrite(Operation *op, PatternRewriter &rewriter) const override {
      int64_t rank = op->getAttrOfType<IntegerAttr>("rank").getInt() - step;
      OperationState state(op->getLoc(), "x.for");
      rewriter.createBlock(state.addRegion());
      if (rank > 0)
        rewriter.create(op->getLoc(), "x.parallel", {}, {},
                        rewriter.getNamedAttr("rank", rewriter.getI64IntegerAttr(rank)));
      rewriter.setInsertionPoint(op);
      rewriter.create(state);
      rewriter.eraseOp(op);
      return success();
    }
    int64_t step;
  };
  parse(R"("x.parallel"() {rank = 3} : () -> ())");
  target.setOpAction("x.parallel", Action::Illegal);
  // These two patterns also claim bounded recursion, but never end. The conversion must not try all
  // combinations of them.
  patterns.add<Peeling>(&context, 0);
  patterns.add<Peeling>(&context, -1);
  EXPECT_TRUE(failed(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "parallel");
  patterns.add<Peeling>(&context, 1);
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "for{for{for{}}}");
}

/// No pattern converts "x.illegal". But the pattern for the next new operation erases it, so the conversion
/// succeeds.
TEST_F(ConversionLegalityTest, LaterPatternsMayEraseIllegalOperations) {
  parse(R"("x.root"() : () -> ())");
  target.setOpAction("x.illegal", Action::Illegal);
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    Operation *illegal = rewriter.create(op->getLoc(), "x.illegal", {}, i32);
    rewriter.create(op->getLoc(), "x.user", illegal->getResults());
    rewriter.eraseOp(op);
    return success();
  });
  addPattern("x.user", [](Operation *op, PatternRewriter &rewriter) {
    Operation *producer = op->getOperand(0).getDefiningOp();
    rewriter.create(op->getLoc(), "x.done", {});
    rewriter.eraseOp(op);
    rewriter.eraseOp(producer);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "done");
}

/// If a pattern moves an operation to a new block, the conversion doesn't treat the operation as new.
/// Otherwise, a pattern that copies an operation and moves its converted blocks into the copy would never
/// end.
TEST_F(ConversionLegalityTest, TriesPatternsOnceForEachNewOperation) {
  parse(R"("x.holder"() ({ "x.first"() : () -> ()  "x.second"() : () -> () }) : () -> ())");
  addRenaming("x.first", "x.made");
  addPattern("x.second", [](Operation *op, PatternRewriter &rewriter) {
    TypeConverter::SignatureConversion conversion(0);
    static_cast<ConversionPatternRewriter &>(rewriter).applySignatureConversion(op->getBlock(), conversion);
    return success();
  });
  unsigned count = 0;
  addPattern("x.made", [&](Operation *, PatternRewriter &) {
    ++count;
    return failure();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(count, 1u);
}

/// Here a pattern legalizes operations and then erases them. The conversion must not ask whether erased
/// operations are legal.
TEST_F(ConversionLegalityTest, DoesNotCheckErasedOperations) {
  parse(R"("x.root"() ({ %a = "x.value"() : () -> i32  "x.end"(%a) : (i32) -> () }) : () -> ())");
  target.setLegalityCallback([](Operation *op) -> std::optional<bool> {
    EXPECT_TRUE(op->getBlock() || op->getName().stripDialect() == "module");
    return std::nullopt;
  });
  addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
    EXPECT_TRUE(succeeded(static_cast<ConversionPatternRewriter &>(rewriter).legalize(&op->getRegion(0))));
    rewriter.eraseOp(find("end"));
    rewriter.eraseOp(find("value"));
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "root{}");
}

/// If an operation that folds in place is still illegal, it is folded again, or converted by a pattern.
TEST_F(ConversionLegalityTest, ContinuesAfterFoldsInPlace) {
  target.setOpAction("t.drop", Action::Illegal);
  addPattern("t.drop", [](Operation *op, PatternRewriter &rewriter) {
    if (op->getNumOperands() != 0)
      return failure();
    rewriter.replaceOp(op, makeLike(op, "x.new", rewriter));
    return success();
  });
  parse(R"(%a = "x.value"() : () -> i32
    %b = "t.drop"(%a) {value = 1 : i32} : (i32) -> i32
    %c = "t.drop"(%a) : (i32) -> i32
    "x.user"(%b, %c) : (i32, i32) -> ())");
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "value constant new user");
}

/// The conversion tries each new operation, even after many similar operations failed.
TEST_F(ConversionLegalityTest, TriesEachNewOperation) {
  parse(R"("x.root"() : () -> ())");
  addPattern("x.root", [](Operation *op, PatternRewriter &rewriter) {
    for (int i = 0; i < 200; ++i)
      rewriter.create(op->getLoc(), "x.item", {});
    rewriter.create(op->getLoc(), "x.key", {});
    rewriter.create(op->getLoc(), "x.item", {});
    rewriter.eraseOp(op);
    return success();
  });
  addPattern("x.item", [](Operation *op, PatternRewriter &rewriter) {
    Operation *previous = op->getPrevNode();
    if (!previous || previous->getName().stripDialect() != "key")
      return failure();
    rewriter.replaceOp(op, makeLike(op, "x.found", rewriter));
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_TRUE(find("found"));
}

/// The last operation of a loop is legal until the loop is converted. The conversion must then convert this
/// operation, too, even if a pattern has created it.
TEST_F(ConversionLegalityTest, ConvertsOperationsThatBecomeIllegal) {
  SplittingConverter converter;
  target.setOpAction("x.loop", Action::Illegal);
  target.addDynamicallyLegalOp(
      "x.end", [](Operation *op) { return op->getParentOp()->getName().getStringRef() == "x.loop"; });
  for (bool makesEnd : {false, true}) {
    parse(R"("x.loop"() ({ "x.end"() : () -> () }) : () -> ())");
    addRenaming("x.end", "y.end");
    patterns.add<FunctionConversion>(converter, &context, "x.loop",
                                     [&](Operation *op, auto, ConversionPatternRewriter &rewriter) {
                                       Region &body = op->getRegion(0);
                                       if (makesEnd) {
                                         rewriter.eraseOp(&body.front().front());
                                         rewriter.setInsertionPointToEnd(&body.front());
                                         rewriter.create(op->getLoc(), "x.end", {});
                                       }
                                       EXPECT_TRUE(succeeded(rewriter.legalize(&body)));
                                       OperationState state(op->getLoc(), "y.loop");
                                       rewriter.inlineRegionBefore(body, *state.addRegion(), nullptr);
                                       rewriter.setInsertionPoint(op);
                                       rewriter.create(state);
                                       rewriter.eraseOp(op);
                                       return success();
                                     });
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(find("loop")->getRegion(0).front().front().getName().getStringRef(), "y.end");
  }

  // At first, only the last link is illegal. When a link is erased, the previous link becomes illegal.
  std::string links;
  for (int i = 0; i < 1000; ++i)
    links += "\"x.link\"() : () -> ()\n";
  parse(links + "\"x.last\"() : () -> ()");
  target.addDynamicallyLegalOp(
      "x.link", [](Operation *op) { return op->getNextNode()->getName().stripDialect() == "link"; });
  addPattern("x.link", [](Operation *op, PatternRewriter &rewriter) {
    rewriter.eraseOp(op);
    return success();
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "last");
}

/// If a pattern moves or creates operations outside of the operation on which the conversion was started, the
/// conversion checks them, too.
TEST_F(ConversionLegalityTest, ChecksOperationsOutsideOfTheStartOperation) {
  OperationState state(Location(UnknownLoc::get(&context)), "x.program");
  state.addRegion()->emplaceBlock();
  OwnedOperation program(Operation::create(state));
  struct {
    const char *name;
    const char *body;
    std::function<void(Operation *op, ValueRange operands, ConversionPatternRewriter &rewriter)> change;
    const char *outline;
  } cases[] = {
      {"the second operation of a block", R"("x.first"() : () -> () "x.second"(%a) : (i32) -> ())",
       [](Operation *op, auto, auto &rewriter) {
         rewriter.inlineBlockBefore(&op->getRegion(0).front(), op->getParentOp());
       },
       "start{value body{first second}}"},
      {"what is in an operation", R"("x.first"() ({ "x.second"(%a) : (i32) -> () }) : () -> ())",
       [&](Operation *op, auto, auto &rewriter) { rewriter.moveOpBefore(find("first"), op->getParentOp()); },
       "start{value body{first{second}}}"},
      {"another program", R"("x.first"() : () -> () "x.second"() : () -> ())",
       [&](Operation *op, ValueRange operands, auto &rewriter) {
         rewriter.setInsertionPointToEnd(&program->getRegion(0).front());
         rewriter.create(op->getLoc(), "x.user", operands);
       },
       "start{value body{first second}}"},
  };
  CastingConverter converter;
  for (const auto &current : cases) {
    SCOPED_TRACE(current.name);
    parse(R"("x.start"() ({ %a = "x.value"() : () -> i32 "x.body"(%a) ({)" + std::string(current.body) +
          "}) : (i32) -> () }) : () -> ()");
    patterns.add<FunctionConversion>(converter, &context, "x.body",
                                     [&](Operation *op, auto operands, auto &rewriter) {
                                       current.change(op, operands[0], rewriter);
                                       rewriter.eraseOp(op);
                                       return success();
                                     });
    DiagnosticSilence silence;
    EXPECT_TRUE(failed(applyPartialConversion(find("start"), target, takePatterns())));
    EXPECT_EQ(outline(), current.outline);
  }
}

}  // namespace
