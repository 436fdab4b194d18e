#include "pyxo/rewrite/DialectConversion.h"

#include "RewritingTest.h"
#include "dosk/Stream.h"
#include "pyxo/dialects/func/FuncDialect.h"

using namespace pyxo;
using dosk::failure;
using dosk::LogicalResult;
using dosk::success;
using Action = ConversionTarget::LegalizationAction;

namespace {

class DialectConversionTest : public RewritingTest {
protected:
  DialectConversionTest() { context.getOrLoadDialect<func::FuncDialect>(); }

  std::string print() {
    std::string text;
    dosk::raw_string_ostream stream(text);
    module->print(stream);
    return text;
  }

  /// Runs a conversion that reports nothing.
  template <class Convert>
  LogicalResult convert(Convert &&apply) {
    DiagnosticSilence silence;
    return apply(module.get(), target, takePatterns(), config);
  }

  /// Makes any number of operations from a result that stands for something else.
  struct SplittingConverter : TypeConverter {
    SplittingConverter() {
      addConversion([](Type type) { return type; });
      addSourceMaterialization([](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
        return builder.create(location, "x.join", inputs, type)->getResult(0);
      });
    }
  };

  ConversionTarget target{&context};
  ConversionConfig config;
  const TypeConverter *converterInUse = nullptr;
};

/// A pattern whose product is illegal, or that says that it has not matched, leaves no trace.
TEST_F(DialectConversionTest, UndoesEveryKindOfChange) {
  const char *text = R"(
    %a = "x.first"() {mark = 1} : () -> i32
    %b = "x.second"(%a) : (i32) -> i32
    "x.holder"(%b) ({
    ^bb0(%c: i32):
      %d = "x.inner"(%c) : (i32) -> i32
      "x.branch"(%d)[^bb1] : (i32) -> ()
    ^bb1(%e: i32):
      "x.last"(%e, %b) : (i32, i32) -> ()
    }) : (i32) -> ()
    "x.user"(%a, %b) : (i32, i32) -> ()
    "x.root"(%b) ({
    ^bb0(%f: i32):
      "x.end"(%f) : (i32) -> ()
    }) : (i32) -> ()
  )";
  using Change = std::function<void(ConversionPatternRewriter &)>;
  struct Case {
    const char *what;
    Change change;
  };
  const Case cases[] = {
      {"erase an operation in use", [&](auto &rewriter) { rewriter.eraseOp(find("second")); }},
      {"erase producers first",
       [&](auto &rewriter) {
         for (const char *name : {"first", "second", "holder", "user"})
           rewriter.eraseOp(find(name));
       }},
      {"erase blocks",
       [&](auto &rewriter) {
         Region &region = find("holder")->getRegion(0);
         rewriter.eraseBlock(&region.back());
         rewriter.eraseBlock(&region.front());
       }},
      {"split and merge",
       [&](auto &rewriter) {
         Operation *holder = find("holder");
         Block *outer = holder->getBlock();
         Block *rest = rewriter.splitBlock(outer, holder);
         rewriter.mergeBlocks(rest, outer);
         Block *first = &holder->getRegion(0).front();
         Operation *branch = first->getTerminator();
         Value argument = branch->getOperand(0);
         rewriter.eraseOp(branch);
         rewriter.mergeBlocks(first->getNextNode(), first, ValueRange(argument));
       }},
      {"move a region to an operation that is made afterwards",
       [&](auto &rewriter) {
         Operation *holder = find("holder");
         OperationState state(holder->getLoc(), "x.new");
         Region *region = state.addRegion();
         rewriter.inlineRegionBefore(holder->getRegion(0), *region, nullptr);
         TypeConverter::SignatureConversion conversion(1);
         conversion.addInputs(0, {i32, i32});
         rewriter.applySignatureConversion(region->getEntryBlock(), conversion);
         rewriter.setInsertionPoint(holder);
         rewriter.create(state);
         rewriter.eraseOp(holder);
       }},
      {"clone and move out",
       [&](auto &rewriter) {
         Operation *inner = find("inner");
         rewriter.moveOpBefore(inner, find("holder"));
         rewriter.setInsertionPointToEnd(&find("root")->getRegion(0).front());
         rewriter.clone(*find("holder"));
         rewriter.eraseOp(find("holder"));
       }},
      {"change in place",
       [&](auto &rewriter) {
         Operation *first = find("first");
         rewriter.modifyOpInPlace(first, [&] { first->removeAttr("mark"); });
         Operation *user = find("user");
         rewriter.modifyOpInPlace(user, [&] { user->setOperands({}); });
         Operation *branch = find("branch");
         rewriter.modifyOpInPlace(branch, [&] { branch->setSuccessor(branch->getBlock(), 0); });
       }},
      {"set types in place",
       [&](auto &rewriter) {
         Operation *holder = find("holder");
         rewriter.modifyOpInPlace(holder, [&] {
           for (Block &block : holder->getRegion(0))
             block.getArgument(0).setType(rewriter.getI64Type());
         });
         Operation *first = find("first");
         rewriter.modifyOpInPlace(first, [&] { first->getResult(0).setType(rewriter.getI64Type()); });
       }},
      {"values in place of others",
       [&](auto &rewriter) {
         Value first = find("first")->getResult(0);
         const Value two[] = {find("second")->getResult(0), first};
         rewriter.replaceAllUsesWith(first, ValueRange(two));
         rewriter.replaceUsesWithIf(two[0], ValueRange(),
                                    [](OpOperand &use) { return use.getOperandNumber() == 0; });
       }},
      {"replace the operation that the conversion was started on",
       [&](auto &rewriter) { rewriter.eraseOp(module.get()); }},
  };
  for (const Case &current : cases)
    for (bool saysSo : {true, false}) {
      SCOPED_TRACE(current.what);
      parse(text);
      std::string before = print();
      bool hasRun = false;
      addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
        hasRun = true;
        auto &conversion = static_cast<ConversionPatternRewriter &>(rewriter);
        current.change(conversion);
        rewriter.setInsertionPointToStart(&module->getRegion(0).front());
        rewriter.create(op->getLoc(), "x.illegal", {});
        return success(!saysSo);
      });
      target.setOpAction("x.illegal", Action::Illegal);
      EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
      EXPECT_TRUE(hasRun);
      EXPECT_EQ(print(), before);
    }
}

/// Whoever starts a conversion on an operation still needs it afterwards.
TEST_F(DialectConversionTest, KeepsWhatItWasStartedOn) {
  const std::function<void(PatternRewriter &, Operation *)> changes[] = {
      [](PatternRewriter &rewriter, Operation *start) { rewriter.eraseOp(start); },
      [](PatternRewriter &rewriter, Operation *start) { rewriter.eraseOp(start->getParentOp()); },
      [](PatternRewriter &rewriter, Operation *start) { rewriter.eraseBlock(start->getBlock()); },
      [](PatternRewriter &rewriter, Operation *start) { rewriter.splitBlock(start->getBlock(), start); },
  };
  for (const auto &change : changes) {
    parse(R"("x.outer"() ({ "x.start"() ({ "x.inner"() : () -> () }) : () -> () }) : () -> ())");
    addPattern("x.inner", [&](Operation *op, PatternRewriter &rewriter) {
      change(rewriter, op->getParentOp());
      return success();
    });
    EXPECT_TRUE(succeeded(applyPartialConversion(find("start"), target, takePatterns())));
    EXPECT_EQ(outline(), "outer{start{inner}}");
  }
}

TEST_F(DialectConversionTest, JudgesByTheClosestEntry) {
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
  // Where an entry has no answer, the next one decides.
  target.addDynamicallyLegalOp("a.two", [](Operation *) { return std::nullopt; });
  EXPECT_EQ(judge("two"), Legality::Illegal);
  target.setDialectAction({"a"}, Action::Dynamic);
  target.setLegalityCallback([](Operation *) { return true; });
  EXPECT_EQ(judge("two"), Legality::Legal);
}

/// Patterns that say that they come to an end are applied again until they do; others never to what they have
/// made. What goes on all the same is cut off, and then counts as failed.
TEST_F(DialectConversionTest, Ends) {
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
    // From here on nothing is said about them.
    target.setDialectAction({"x"}, Action::Dynamic);
  }
  EXPECT_EQ(find("count")->getAttrOfType<IntegerAttr>("n").getInt(), 5);
}

/// A pattern that says that it comes to an end may make its own kind again, in whatever it likes.
TEST_F(DialectConversionTest, AppliesBoundedPatternsToTheirProducts) {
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
  // These say so, too, and go on for ever. Not all the ways to do that are tried.
  patterns.add<Peeling>(&context, 0);
  patterns.add<Peeling>(&context, -1);
  EXPECT_TRUE(failed(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "parallel");
  patterns.add<Peeling>(&context, 1);
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "for{for{for{}}}");
}

/// A product for which there is no way may go with the next one.
TEST_F(DialectConversionTest, JudgesProductsTogether) {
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

/// What has failed is not tried again in each combination with what else fails.
TEST_F(DialectConversionTest, GivesUpInTime) {
  constexpr unsigned depth = 30, most = 100000;
  unsigned count = 0;
  // Each holder is changed, has its region converted, and then fails.
  std::string nested;
  for (unsigned i = 0; i < depth; ++i)
    nested = "\"x.holder\"() ({" + nested + "}) : () -> ()";
  parse(nested);
  addPattern("x.holder", [&](Operation *op, PatternRewriter &rewriter) {
    rewriter.modifyOpInPlace(op, [&] { op->setAttr("half", rewriter.getUnitAttr()); });
    if (++count < most) {
      auto &conversion = static_cast<ConversionPatternRewriter &>(rewriter);
      EXPECT_TRUE(succeeded(conversion.legalize(&op->getRegion(0))));
    }
    return success(count >= most);
  });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_LT(count, most);

  // There are two ways from each step to the next, but none from the last one.
  count = 0;
  parse(R"(%a = "x.value"() : () -> i32  %b = "x.0"(%a) : (i32) -> i32  "x.user"(%b) : (i32) -> ())");
  auto addWay = [&](const std::string &from, const std::string &to) {
    target.setOpAction(to, Action::Illegal);
    addPattern(from, [&count, to](Operation *op, PatternRewriter &rewriter) {
      rewriter.replaceOp(op, makeLike(op, to, rewriter));
      return success(++count < most);
    });
  };
  for (unsigned i = 0; i < depth; ++i) {
    std::string from = "x." + std::to_string(i), to = "x." + std::to_string(i + 1);
    addWay(from, to);
    addWay(from, from + "a");
    addWay(from + "a", to);
  }
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_LT(count, most);
  EXPECT_EQ(outline(), "value 0 user");
}

/// Whoever used a value must still come behind what stands for it, be that of the same type or of another.
TEST_F(DialectConversionTest, RefusesValuesThatComeTooLate) {
  for (Type type : {i32, Type(IntegerType::get(&context, 64))}) {
    parse(R"(func.func @f() {
      %a = "x.early"() : () -> i32
      "x.user"(%a) : (i32) -> ()
      "x.end"() : () -> ()
    })");
    addPattern("x.early", [&](Operation *op, PatternRewriter &rewriter) {
      rewriter.setInsertionPoint(find("end"));
      rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.late", {}, type));
      return success();
    });
    EXPECT_TRUE(failed(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), "func{early user end}");
  }
}

/// What one pattern has made is nothing new when another one moves it to a new block. Patterns that convert
/// blocks and copy their holders would go on for ever.
TEST_F(DialectConversionTest, OffersProductsOnce) {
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

/// Legality is a question about the program as it stands. What a pattern has made legal and then erased is no
/// longer in it.
TEST_F(DialectConversionTest, AsksAboutNothingThatIsGone) {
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

/// Each value becomes two of the next one. Nobody may wait for all of them.
TEST_F(DialectConversionTest, DoesNotFollowEndlessSplits) {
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

TEST_F(DialectConversionTest, SaysWhyAPatternDoesNotMatch) {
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
    static_cast<ConversionPatternRewriter &>(rewriter).replaceOpWithMultiple(
        op, {ValueRange(pair->getResults())});
    return success();
  });
  patterns.add<OneToOne>(&context);
  std::vector<std::string> reasons;
  config.notifyCallback = [&](Diagnostic &reason) { reasons.push_back(reason.str()); };
  // Nothing says how to get back to one value, so all is undone.
  EXPECT_TRUE(failed(convert(applyPartialConversion)));
  EXPECT_EQ(reasons, std::vector<std::string>{"pattern 'OneToOne' does not support 1:N conversion"});
  EXPECT_EQ(outline(), "value user");
}

/// Makes f32 of i32 and back, by "x.cast".
struct CastingConverter : TypeConverter {
  CastingConverter() {
    addConversion([](Type type) { return type; });
    addConversion([](IntegerType type) -> Type { return Float32Type::get(type.getContext()); });
    addSourceMaterialization([](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
      return builder.create(location, "x.cast", inputs, type)->getResult(0);
    });
    addTargetMaterialization([](OpBuilder &builder, Type type, ValueRange inputs, Location location) {
      return builder.create(location, "x.cast", inputs, type)->getResult(0);
    });
  }
};

/// A conversion pattern made of a function.
struct FunctionConversion : ConversionPattern {
  using Function =
      std::function<LogicalResult(Operation *, dosk::ArrayRef<ValueRange>, ConversionPatternRewriter &)>;
  FunctionConversion(const TypeConverter &converter, PYXOContext *context, dosk::StringRef root,
                     Function function)
      : ConversionPattern(converter, root, 1, context), function(std::move(function)) {}
  using ConversionPattern::matchAndRewrite;
  LogicalResult matchAndRewrite(Operation *op, dosk::ArrayRef<ValueRange> operands,
                                ConversionPatternRewriter &rewriter) const override {
    return function(op, operands, rewriter);
  }
  Function function;
};

/// What patterns do with the values that they are given, and what the program is then.
TEST_F(DialectConversionTest, MakesTheCastsThatAreNeeded) {
  using Function = FunctionConversion::Function;
  auto markDone = [](Operation *op, PatternRewriter &rewriter) {
    rewriter.modifyOpInPlace(op, [&] { op->setAttr("done", rewriter.getUnitAttr()); });
    return success();
  };
  struct Case {
    const char *what;
    const char *program;
    Function function;
    const char *outline;
  };
  const Case cases[] = {
      {"one cast for three operands",
       R"(%a = "x.value"() : () -> i32 "x.root"(%a, %a, %a) : (i32, i32, i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         EXPECT_EQ(operands[0][0], operands[2][0]);
         EXPECT_EQ(rewriter.getRemappedValue(op->getOperand(0)), operands[0][0]);
         const Value values[] = {operands[0][0], operands[1][0], operands[2][0]};
         rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.new", ValueRange(values)));
         return success();
       },
       "value cast new"},
      {"an operation behind a value",
       R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> () "x.user"(%a) : (i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         Operation *behind = rewriter.create(op->getLoc(), "x.behind", operands[0], i32);
         rewriter.replaceUsesWithIf(op->getOperand(0), behind->getResult(0),
                                    [&](OpOperand &use) { return use.getOwner() != behind; });
         EXPECT_EQ(find("user")->getOperand(0), behind->getResult(0));
         return markDone(op, rewriter);
       },
       "value cast behind root user"},
      {"a value in place of what it is made of",
       R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> () "x.user"(%a) : (i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         rewriter.replaceAllUsesWith(op->getOperand(0), operands[0][0]);
         return markDone(op, rewriter);
       },
       "value root user"},
      {"values of two blocks in place of an argument",
       R"(%a = "x.value"() : () -> i32
          "x.root"() ({
          ^bb0(%b: i32):
            %c = "x.inner"() : () -> i32
            "x.user"(%b) : (i32) -> ()
          }) : () -> ())",
       [&](Operation *op, auto, auto &rewriter) {
         TypeConverter::SignatureConversion conversion(1);
         conversion.remapInput(0, {find("value")->getResult(0), find("inner")->getResult(0)});
         rewriter.applySignatureConversion(&op->getRegion(0).front(), conversion, converterInUse);
         return markDone(op, rewriter);
       },
       "value root{inner cast user}"},
      {"a mark for whoever made the operand", R"(%a = "x.value"() : () -> i32 "x.root"(%a) : (i32) -> ())",
       [&](Operation *op, auto operands, auto &rewriter) {
         operands[0][0].getDefiningOp()->setAttr("mark", rewriter.getUnitAttr());
         rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.new", operands[0]));
         return success();
       },
       "value cast new"},
      {"all uses replaced, and then the operation erased",
       R"(%a = "x.root"() : () -> i32 "x.user"(%a) : (i32) -> ())",
       [&](Operation *op, auto, auto &rewriter) {
         // The second takes the place of the first, for whom the user has a promise by now.
         Operation *first = rewriter.create(op->getLoc(), "x.first", {}, rewriter.getI64Type());
         rewriter.replaceOp(op, first);
         Operation *second = rewriter.create(op->getLoc(), "x.second", {}, rewriter.getI64Type());
         const Value twice[] = {second->getResult(0), second->getResult(0)};
         rewriter.replaceAllUsesWith(first->getResult(0), ValueRange(twice));
         rewriter.eraseOp(first);
         return success();
       },
       "second cast user"},
  };
  target.addDynamicallyLegalOp("x.root", [](Operation *op) { return op->hasAttr("done"); });
  for (const Case &current : cases) {
    SCOPED_TRACE(current.what);
    CastingConverter converter;
    converterInUse = &converter;
    parse(current.program);
    patterns.add<FunctionConversion>(converter, &context, "x.root", current.function);
    EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
    EXPECT_EQ(outline(), current.outline);
    EXPECT_TRUE(succeeded(verify(module.get())));
  }
}

/// Whether a value can be made may depend on what its inputs stand for. A pattern that can't have it doesn't
/// match.
TEST_F(DialectConversionTest, AsksForEachOriginalType) {
  struct Choosy : SplittingConverter {
    Choosy() {
      addConversion([](IntegerType type) { return Float32Type::get(type.getContext()); });
      addTargetMaterialization(
          [](OpBuilder &builder, Type type, ValueRange inputs, Location location, Type originalType) {
            bool isKnown = originalType == builder.getI32Type();
            return isKnown ? builder.create(location, "x.cast", inputs, type)->getResult(0) : Value();
          });
    }
  };
  parse(R"(%a = "x.value"() : () -> i32  %b = "x.value"() : () -> i16
           "x.user"(%a) : (i32) -> ()  "x.user"(%b) : (i16) -> ())");
  addPattern("x.value", [](Operation *op, PatternRewriter &rewriter) {
    rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.bit", {}, rewriter.getI1Type()));
    return success();
  });
  Choosy converter;
  patterns.add<FunctionConversion>(
      converter, &context, "x.user", [](Operation *op, auto operands, auto &rewriter) {
        rewriter.replaceOp(op, rewriter.create(op->getLoc(), "x.new", operands[0]));
        return success();
      });
  EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
  EXPECT_EQ(outline(), "bit cast bit join new user");
}

/// What is cancelled leaves no trace, and is no reason to give up. Each cancellation takes back the latest
/// modification that has no end yet.
TEST_F(DialectConversionTest, CancelsModifications) {
  struct {
    /// A number is set after a start; "." is an end and "-" a cancellation.
    const char *steps;
    const char *result;
  } cases[] = {{"2-", "1"}, {"23--", "1"}, {"23-.", "2"}, {"2.3-", "2"}, {"23.-", "1"}, {"2-3-", "1"}};
  for (bool allowsRollback : {true, false})
    for (auto [steps, result] : cases) {
      SCOPED_TRACE(steps);
      parse(R"("x.root"() {a = "1"} : () -> ())");
      bool changes = dosk::StringRef(steps).contains('.');
      addPattern("x.root", [&](Operation *op, PatternRewriter &rewriter) {
        for (const char *step = steps; *step; ++step)
          if (*step == '-') {
            rewriter.cancelOpModification(op);
          } else if (*step == '.') {
            rewriter.finalizeOpModification(op);
          } else {
            rewriter.startOpModification(op);
            op->setAttr("a", rewriter.getStringAttr(std::string(1, *step)));
          }
        return success(changes);
      });
      config.allowPatternRollback = allowsRollback;
      EXPECT_TRUE(succeeded(convert(applyPartialConversion)));
      EXPECT_EQ(find("root")->getAttrOfType<StringAttr>("a").getValue(), result);
    }
}

}  // namespace
