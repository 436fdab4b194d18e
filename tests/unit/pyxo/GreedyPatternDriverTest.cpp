/*
 * Tests the greedy pattern driver through `applyPatternsGreedily` and `applyOpPatternsGreedily`,
 * and the simpler `walkAndApplyPatterns` beside it. A test parses a program, adds patterns to the
 * fixture and hands them over with `takePatterns`, which is why loops over cases add them anew for
 * each run. Afterwards it compares a short outline of the program, the values that the driver
 * returns, or a count of its work. Several tests pass no patterns at all and rely on the folds of
 * the `t.` operations. The programs for performance are generated, and their limits are chosen to
 * tell linear from quadratic work.
 */
#include "RewritingTest.h"
#include "TimeLimit.h"
#include "pyxo/dialects/StructuralConversions.h"
#include "pyxo/dialects/cf/ControlFlowDialect.h"
#include "pyxo/interfaces/DialectFoldInterface.h"

using namespace pyxo;
using dosk::failure;
using dosk::success;

namespace {

using GreedyPatternDriverTest = RewritingTest;

// Measures the work of the driver independently of the speed of the machine.
struct ModificationCounter : RewriterBase::Listener {
  void notifyOperationModified(Operation *) override { ++modifications; }
  unsigned modifications = 0;
};

TEST_F(GreedyPatternDriverTest, StopsPatternsThatNeverEnd) {
  struct Case {
    const char *what;
    std::vector<std::pair<const char *, Rewrite>> patterns;
    // The last match failure that the driver reports to the listener. An empty text means that the
    // run must fail without any such report.
    const char *reason =
        "the operation was rewritten too often, the last time by "
        "'pyxo::RewritingTest::FunctionPattern'";
  };
  // Returns a pattern that replaces its root by a similar operation called `to`. The inner
  // function copies the pointer, because it lives longer than this call.
  auto rename = [](const char *to) {
    return [to](Operation *op, PatternRewriter &rewriter) {
      rewriter.replaceOp(op, makeLike(op, to, rewriter));
      return success();
    };
  };
  const Case cases[] = {
      {"two patterns undo each other", {{"x.a", rename("x.b")}, {"x.b", rename("x.a")}}},
      {"a pattern makes its root anew", {{"x.a", rename("x.a")}}},
      {"a pattern makes two of one",
       {{"x.a",
         [](Operation *op, PatternRewriter &rewriter) {
           // With the replacement below, one `x.a` becomes two that match again, so the program
           // would grow without end.
           makeLike(op, "x.a", rewriter);
           rewriter.replaceOp(op, makeLike(op, "x.a", rewriter));
           return success();
         }}}},
      {"a pattern puts its root into another operation",
       {{"x.a",
         [](Operation *op, PatternRewriter &rewriter) {
           OperationState state(op->getLoc(), OperationName("x.holder", op->getContext()));
           state.addRegion();
           state.addTypes(op->getResultTypes());
           Operation *holder = rewriter.create(state);
           // Moves the insertion point into the holder, so that the next `x.a` is created inside
           // it. That one matches again, and the nesting gets one level deeper with each rewrite.
           rewriter.createBlock(&holder->getRegion(0));
           makeLike(op, "x.a", rewriter);
           rewriter.replaceOp(op, holder);
           return success();
         }}},
       ""},
      {"a pattern changes its root each time",
       {{"x.a",
         [](Operation *op, PatternRewriter &rewriter) {
           rewriter.modifyOpInPlace(op, [&] {
             // Removes `on` if it is there, and adds it otherwise. After two rewrites the
             // operation is as it was before, so it never settles.
             if (!op->removeAttr("on"))
               op->setAttr("on", rewriter.getUnitAttr());
           });
           return success();
         }}}},
      {"a pattern marks its root, and then makes two of it, so that their number doubles",
       {{"x.a",
         [](Operation *op, PatternRewriter &rewriter) {
           if (!op->hasAttr("mark")) {
             rewriter.modifyOpInPlace(op, [&] { op->setAttr("mark", rewriter.getUnitAttr()); });
             return success();
           }
           makeLike(op, "x.a", rewriter);
           rewriter.replaceOp(op, makeLike(op, "x.a", rewriter));
           return success();
         }}},
       ""},
      {"a pattern creates an operation, and fails",
       {{"x.a",
         [](Operation *op, PatternRewriter &rewriter) {
           // The program is the same afterwards, but the driver has seen an insertion and a
           // removal. It must report a change and give up, although this pattern never succeeds.
           rewriter.eraseOp(makeLike(op, "x.b", rewriter));
           return failure();
         }}},
       ""},
      {"a pattern changes its root, and fails",
       {{"x.a",
         [](Operation *op, PatternRewriter &rewriter) {
           // Nothing changes here, but the driver is told of a modification and visits the root
           // again. As no pattern succeeded, the reason can't name one.
           rewriter.modifyOpInPlace(op, [] {});
           return failure();
         }}},
       "the operation was rewritten too often, the last time by 'a pattern that fails'"},
      {"two operations cause visits of each other",
       {{"x.a",
         [](Operation *op, PatternRewriter &rewriter) {
           // In the program parsed below, `x.user` directly follows `x.a`, so this neighbour and
           // the one in the next pattern exist. Neither operation changes, but each announces a
           // modification of the other one.
           rewriter.modifyOpInPlace(op->getNextNode(), [] {});
           return success();
         }},
        {"x.user",
         [](Operation *op, PatternRewriter &rewriter) {
           rewriter.modifyOpInPlace(op->getPrevNode(), [] {});
           return success();
         }}}},
      {"a pattern succeeds and does nothing",
       {{"x.a", [](Operation *, PatternRewriter &) { return success(); }}},
       "pattern 'pyxo::RewritingTest::FunctionPattern' succeeded, but didn't report any change"},
  };
  for (const Case &test : cases) {
    SCOPED_TRACE(test.what);
    parse(R"(%0 = "x.a"() : () -> i32 "x.user"(%0) : (i32) -> ())");
    for (const auto &[root, rewrite] : test.patterns)
      addPattern(root, rewrite);
    // Overwrites `last` with each report, so that the final reason remains after the run.
    struct Reasons : RewriterBase::Listener {
      void notifyMatchFailure(Location location, dosk::function_ref<void(Diagnostic &)> write) override {
        Diagnostic reason(location, DiagnosticSeverity::Remark);
        write(reason);
        last = reason.str();
      }
      std::string last;
    } reasons;
    GreedyRewriteConfig config;
    config.listener = &reasons;
    // Starts as false, so the check below proves that the driver sets it even when the run fails.
    bool changed = false;
    EXPECT_TRUE(failed(applyPatternsGreedily(body(), takePatterns(), config, &changed)));
    EXPECT_TRUE(changed);
    EXPECT_EQ(reasons.last, test.reason);
    // The program must stay valid, except that endless nesting gets too deep for the verifier.
    CollectedErrors errors(context);
    EXPECT_TRUE(succeeded(verify(module.get())) ||
                errors.front() == "'x.holder' op has regions that are nested too deeply");
  }
}

TEST_F(GreedyPatternDriverTest, StopsFoldsThatNeverEnd) {
  parse(R"(%0 = "t.claim"() : () -> i32 "x.user"(%0) : (i32) -> ())");
  bool changed = true;
  // `changed` starts as true, so the driver has to reset it. This run must end with success and
  // without a change, in contrast to the next one, which gives up.
  EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), {}, {}, &changed)));
  EXPECT_FALSE(changed);

  parse(R"(%0 = "t.flip"() : () -> i32 "x.user"(%0) : (i32) -> ())");
  EXPECT_TRUE(failed(applyPatternsGreedily(body(), {}, {}, &changed)));
  EXPECT_TRUE(changed);

  parse(R"("x.holder"() ({
      %0 = "t.goto"()[^1, ^2] : () -> i32
    ^1:
      "x.end"() : () -> ()
    ^2:
      "x.end"() : () -> ()
    }) : () -> ())");
  // Unlike `t.flip`, this operation changes something and then settles, so the run succeeds.
  EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), {}, {}, &changed)));
  EXPECT_TRUE(changed);
}

/// Each operation of the chain can be rewritten only after the previous one, or is replaced by the previous
/// one, or gets the operand of the previous one. The test counts modifications instead of measuring the time.
TEST_F(GreedyPatternDriverTest, RewritesLongChainsInLinearTime) {
  constexpr unsigned length = 25'000;
  for (const char *link : {"x.make", "x.mark", "t.mark", "x.skip", "t.again", "x.shorten", "t.shorten"})
    for (bool isTopDown : {false, true}) {
      SCOPED_TRACE(std::string(link) + (isTopDown ? " top-down" : " bottom-up"));
      // The first operation takes its own result as operand, which gives it the same type as the
      // links. For `x.make`, the text begins with `%0 = "x.done"(%0) {mark}`, then `%1 =
      // "x.make"(%0)` and `"x.user"(%1)`. A `t.` link starts with an operation of its own name
      // instead of `x.done`.
      std::string text =
          "%0 = \"" + std::string(link[0] == 't' ? link : "x.done") + "\"(%0) {mark} : (i32) -> i32\n";
      for (unsigned i = 1; i <= length; ++i) {
        std::string number = std::to_string(i);
        text += "%" + number + " = \"" + link + "\"(%" + std::to_string(i - 1) +
                ") : (i32) -> i32\n\"x.user\"(%" + number + ") : (i32) -> ()\n";
      }
      parse(text);
      // The patterns for all links are added in each case. Those whose root isn't in the program
      // have no effect.
      addPattern("x.make", [](Operation *op, PatternRewriter &rewriter) {
        // Succeeds only behind a finished operation, so the chain can be rewritten only from its
        // start, one link at a time. Going bottom-up, the driver meets the links in the worst
        // order.
        if (getProducer(op)->getName().getStringRef() != "x.done")
          return failure();
        rewriter.replaceOp(op, makeLike(op, "x.done", rewriter));
        return success();
      });
      addPattern("x.mark", [](Operation *op, PatternRewriter &rewriter) {
        return takeMark(op, getProducer(op), rewriter);
      });
      addPattern("x.skip", [](Operation *op, PatternRewriter &rewriter) {
        // The uses must move first, because the operation is erased in the next step.
        rewriter.replaceAllUsesWith(op->getResult(0), op->getOperand(0));
        rewriter.eraseOp(op);
        return success();
      });
      addPattern("x.shorten", shorten);
      ModificationCounter counter;
      GreedyRewriteConfig config;
      config.useTopDownTraversal = isTopDown;
      config.listener = &counter;
      EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), takePatterns(), config)));
      // Allows 20 modifications for each link, 500,000 in all. Work in proportion to the square of
      // the length would be around 625 million.
      EXPECT_LE(counter.modifications, 20 * length);
      unsigned unchanged = 0;
      body().walk([&](Operation *op) {
        // Counts links that were missed: they kept their name, got no mark, and don't take their
        // operand from the first operation. The last condition accepts links that were shortened
        // as far as possible. It also leaves out the first operation, which is its own producer.
        unchanged += op->getName().getStringRef() == link && !op->hasAttr("mark") &&
                     getProducer(op) != &body().front().front();
      });
      EXPECT_EQ(unchanged, 0u);
    }
}

/// Each rewrite makes another one possible: before, behind or around the operation. The first round must do
/// them all, with a number of rewrites in proportion to the program. The second round finds nothing.
TEST_F(GreedyPatternDriverTest, FinishesOrdinaryRulesInOneRound) {
  constexpr int length = 500;
  // Writes the text 500 times, with `$` as the number of the copy and `<` as the number before it.
  // So `%$ = "x.a"(%<)` begins with `%1 = "x.a"(%0)` and ends with `%500 = "x.a"(%499)`.
  auto repeat = [](const char *text) {
    std::string all;
    for (int i = 1; i <= length; ++i)
      for (const char *at = text; *at; ++at)
        all += *at == '$' ? std::to_string(i) : *at == '<' ? std::to_string(i - 1) : std::string(1, *at);
    return all;
  };
  // Accepts null, so that the patterns can pass a neighbour or a parent without checking whether
  // there is one.
  auto isCalled = [](Operation *op, dosk::StringRef name) {
    return op && op->getName().getStringRef() == name;
  };
  const struct {
    const char *what;
    std::string program;
    const char *root;
    Rewrite rewrite;
  } cases[] = {
      {"(a + b) + c -> a + (b + c)",
       "%0 = \"x.a\"() : () -> i32 " + repeat("%$ = \"x.add\"(%<, %0) : (i32, i32) -> i32 ") +
           "\"x.user\"(%500) : (i32) -> ()",
       "x.add",
       [&](Operation *op, PatternRewriter &rewriter) {
         Operation *left = getProducer(op);
         if (!isCalled(left, "x.add"))
           return failure();
         auto add = [&](Value a, Value b) {
           return rewriter.create(op->getLoc(), op->getName(), ValueRange{a, b}, op->getResultTypes())
               ->getResult(0);
         };
         // For `%1 = %0 + %0` and `%2 = %1 + %0`, the root `%2` becomes `%0 + (%0 + %0)`. The
         // inner sum is created first, as the argument of the outer one.
         rewriter.replaceOp(op, add(left->getOperand(0), add(left->getOperand(1), op->getOperand(1))));
         // This can be tested only after the replacement, because the root used `left` until then.
         // If `left` has other users, it must stay.
         if (left->use_empty())
           rewriter.eraseOp(left);
         return success();
       }},
      {"mark an operation if its user is marked",
       "%0 = \"x.a\"() : () -> i32 " + repeat("%$ = \"x.a\"(%<) : (i32) -> i32 ") +
           "\"x.user\"(%500) {mark} : (i32) -> ()",
       "x.a",
       [](Operation *op, PatternRewriter &rewriter) {
         // Each result here has a user, the next link or `x.user`, so there is a first one to look
         // at. The mark travels from `x.user` at the end back to `%0`.
         return takeMark(op, *op->getUsers().begin(), rewriter);
       }},
      {"move an operation out of a region if its operand comes from outside",
       "%0 = \"x.a\"() : () -> i32 \"x.holder\"() ({" + repeat("%$ = \"x.a\"(%<) : (i32) -> i32 ") +
           "}) : () -> ()",
       "x.a",
       [&](Operation *op, PatternRewriter &rewriter) {
         // The parent is checked first, because `%0` also matches the root name but has no
         // operand, and so no producer. It is outside the holder and is refused before the second
         // test.
         if (!isCalled(op->getParentOp(), "x.holder") || getProducer(op)->getBlock() == op->getBlock())
           return failure();
         // Puts the operation directly before the holder, and so behind those that moved earlier.
         // Definitions stay in front of their uses.
         rewriter.moveOpBefore(op, op->getParentOp());
         return success();
       }},
      {"move the last operation out of a region",
       "\"x.holder\"() ({" + repeat("\"x.a\"() : () -> () ") + "}) : () -> ()", "x.a",
       [&](Operation *op, PatternRewriter &rewriter) {
         if (!isCalled(op->getParentOp(), "x.holder") || op->getNextNode())
           return failure();
         // The last operation leaves first and the one before it next, each directly behind the
         // holder. This keeps their original order.
         rewriter.moveOpAfter(op, op->getParentOp());
         return success();
       }},
      {"remove a lock and the unlock behind it",
       repeat("\"x.lock\"() : () -> () ") + repeat("\"x.unlock\"() : () -> () "), "x.lock",
       [&](Operation *op, PatternRewriter &rewriter) {
         // At first only the last of the 500 locks is followed by an unlock. Removing this pair
         // brings the next two together.
         if (!isCalled(op->getNextNode(), "x.unlock"))
           return failure();
         // The neighbour must go first, because it is reached through `op`.
         rewriter.eraseOp(op->getNextNode());
         rewriter.eraseOp(op);
         return success();
       }},
      {"remove an operation with an empty region",
       repeat("\"x.a\"() ({ \"x.a\"() ({ \"x.a\"() ({^0:}) : () -> () }) : () -> () }) : () -> () "), "x.a",
       [&](Operation *op, PatternRewriter &rewriter) {
         // The innermost region has a block without operations, so `front` is valid at all levels.
         // Erasing the innermost operation empties the block around it, and then its parent
         // matches.
         if (!op->getRegion(0).front().empty())
           return failure();
         rewriter.eraseOp(op);
         return success();
       }},
  };
  for (const auto &[what, program, root, rewrite] : cases)
    for (bool isTopDown : {false, true}) {
      SCOPED_TRACE(std::string(what) + (isTopDown ? ", top-down" : ", bottom-up"));
      parse(program);
      addPattern(root, rewrite);
      GreedyRewriteConfig config;
      config.useTopDownTraversal = isTopDown;
      // A run that stops after a round with changes counts as failed, so the second round is
      // needed even if the first one did all the work.
      config.maxIterations = 2;
      // The limit is 2,000. The nested regions of the last case take 3 * 500 = 1,500 rewrites, one
      // for each erased operation.
      config.maxNumRewrites = 4 * length;
      EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), takePatterns(), config)));
    }
}

/// The driver works on the region that the operations leave. Each can leave it only after the previous one.
TEST_F(GreedyPatternDriverTest, VisitsTheUsersOfOperationsThatLeaveTheRegion) {
  std::string chain;
  // `%1` uses `%0`, which is defined outside the holder, so it can leave at once. `%2` has to wait
  // for `%1`, and so on up to `%20`.
  for (int i = 1; i <= 20; ++i)
    chain += "%" + std::to_string(i) + " = \"x.a\"(%" + std::to_string(i - 1) + ") : (i32) -> i32 ";
  parse("%0 = \"x.b\"() : () -> i32 \"x.holder\"() ({" + chain + "}) : () -> ()");
  Operation *holder = find("holder");
  addPattern("x.a", [&](Operation *op, PatternRewriter &rewriter) {
    if (getProducer(op)->getBlock() == op->getBlock())
      return failure();
    rewriter.moveOpBefore(op, holder);
    return success();
  });
  // An operation that was moved is no longer in the region given here, but its users still are,
  // and the driver must visit them.
  EXPECT_TRUE(succeeded(applyPatternsGreedily(holder->getRegion(0), takePatterns())));
  EXPECT_TRUE(holder->getRegion(0).front().empty());
}

/// One run of the driver marks all operations in `ops`, because the driver visits the users of each changed
/// operation.
TEST_F(GreedyPatternDriverTest, VisitsTheUsersOfChangedOperations) {
  parse(R"(
    %0 = "x.a"() {mark} : () -> i32
    %1 = "t.mark"(%0) : (i32) -> i32
    %2 = "t.mark"(%1) : (i32) -> i32
    %3 = "t.mark"(%2) : (i32) -> i32
    "t.mark"(%3) : (i32) -> i32)");
  std::vector<Operation *> ops;
  // Leaves out the last operation, to show that the driver keeps to the list even where a fold
  // would be possible.
  for (Operation &op : body().front())
    if (&op != &body().front().back())
      ops.push_back(&op);
  GreedyRewriteConfig config;
  config.strictness = GreedyRewriteStrictness::ExistingOps;
  EXPECT_TRUE(succeeded(applyOpPatternsGreedily(ops, {}, config)));
  // The last operation has no next node and must have no mark. The others must have one.
  for (Operation &op : body().front())
    EXPECT_EQ(op.hasAttr("mark"), op.getNextNode() != nullptr);
}

/// A long chain through several blocks: each operation folds to the result of the previous one, so all
/// results can be replaced by `%0`. The last operation uses them all. The driver visits it first, and must
/// then replace each use by `%0` at once, not by one result of the chain after another.
TEST_F(GreedyPatternDriverTest, MovesUsesDirectlyToTheirFinalValue) {
  constexpr unsigned length = 2'000;
  for (bool foldsToConstantToo : {false, true}) {
    // The chain needs several blocks, so it is put into the region of a holder. `%0` uses itself,
    // and thus the chain has a start that needs no other value.
    std::string text =
        "%constant = \"t.constant\"() {value = 1 : i32} : () -> i32\n"
        "\"x.holder\"() ({\n%0 = \"t.again\"(%0) : (i32) -> i32\n";
    std::string last = "%0", all = last, types = "i32";
    for (unsigned i = 1; i <= length; ++i) {
      std::string number = std::to_string(i);
      text += "%" + number;
      text += foldsToConstantToo ? ":2 = \"t.parts\"(" + last + ", %constant) : (i32, i32) -> (i32, i32)\n"
                                 : " = \"t.again\"(" + last + ") : (i32) -> i32\n";
      last = "%" + number + (foldsToConstantToo ? "#0" : "");
      text += "\"x.user\"(" + last + ") : (i32) -> ()\n";
      all += ", " + last;
      types += ", i32";
      // Starts a new block after each odd link, so the 2,000 links are spread over 1,001 blocks.
      if (i % 2)
        text += "\"x.go\"()[^" + number + "] : () -> ()\n^" + number + ":\n";
    }
    // Takes `%0` and the results of all 2,000 links as operands, and has as many results, 2,001.
    text += "%all:" + std::to_string(length + 1) + " = \"t.parts\"(" + all + ") : (" + types + ") -> (" +
            types + ")\n";
    parse(text + "\"x.user\"(%all#0) : (i32) -> ()\n}) : () -> ()");
    ModificationCounter counter;
    GreedyRewriteConfig config;
    config.listener = &counter;
    EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), {}, config)));
    unsigned links = 0;
    body().walk([&](Operation *op) { links += op->getName().getStringRef().starts_with("t."); });
    EXPECT_EQ(links, 2u) << "only the constant and the first link remain";
    // Allows 40,000 modifications. If the uses in the last operation moved one link at a time, the
    // use of link i would move i times, about 2 million moves in total.
    EXPECT_LE(counter.modifications, 20 * length);
  }
}

/// The driver visits an operation with many operands only after the operations that define the operands. So
/// the operation itself and its users fold only a few times.
TEST_F(GreedyPatternDriverTest, FoldsEachOperationOnlyAFewTimes) {
  constexpr unsigned many = 200;
  // Writes the text 200 times, with `$` as the number of the copy, and puts the separator between
  // the copies. So `repeat("%$", ", ")` gives `%0, %1` and so on up to `%199`.
  auto repeat = [](dosk::StringRef text, dosk::StringRef separator = "\n") {
    std::string all;
    for (unsigned i = 0; i < many; ++i) {
      all += i ? separator.str() : "";
      for (char character : text)
        all += character == '$' ? std::to_string(i) : std::string(1, character);
    }
    return all;
  };
  std::string types = repeat("i32", ", ");
  std::string start = repeat("%$ = \"x.a\"() : () -> i32") + "\n%parts:" + std::to_string(many) +
                      " = \"t.parts\"(" + repeat("%$", ", ");
  // Pairs a program with the highest number of folds allowed. The first has one "t.parts" with 200
  // operands, which may fold 3 times, not once for each operand. The second has 201 of them, one
  // large and 200 small, and allows 400 folds, about two for each.
  const std::pair<std::string, unsigned> cases[] = {
      {start + ") : (" + types + ") -> (" + types + ")\n" + repeat("\"x.user\"(%parts#$) : (i32) -> ()"), 3},
      {start + ", %0) : (" + types + ", i32) -> (" + types + ")\n" +
           repeat("%user$ = \"t.parts\"(%parts#$) : (i32) -> i32 \"x.user\"(%user$) : (i32) -> ()"),
       2 * many},
  };
  for (const auto &[program, mostFolds] : cases) {
    parse(program);
    // The counter is static, so it would otherwise include the folds of the previous program.
    PartsOp::folds = 0;
    EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), {})));
    EXPECT_LE(PartsOp::folds, mostFolds);
  }
}

/// "t.parts" folds to a constant and to the result of "x.a". The driver must create this constant only once.
TEST_F(GreedyPatternDriverTest, CreatesNoConstantsForWaitingOperations) {
  parse(R"(
    %0 = "t.constant"() {value = 1 : i32} : () -> i32
    %1 = "x.a"() : () -> i32
    %2:2 = "t.parts"(%0, %1) : (i32, i32) -> (i32, i32)
    "x.user"(%2#0, %2#1) : (i32, i32) -> ())");
  std::vector<Operation *> ops;
  for (Operation &op : body().front())
    ops.push_back(&op);
  GreedyRewriteConfig config;
  config.strictness = GreedyRewriteStrictness::ExistingOps;
  // Otherwise equal constants could be merged, and a constant that was created too often would not
  // show in the outline.
  config.enableConstantCSE = false;
  EXPECT_TRUE(succeeded(applyOpPatternsGreedily(ops, {}, config)));
  // The first constant is from the program, the second was created for the fold.
  EXPECT_EQ(outline(), "constant constant a user");
}

/// Each split of a block makes the next one possible. The driver must not revisit all moved operations.
TEST_F(GreedyPatternDriverTest, SplitsLongBlocksAgainAndAgain) {
  constexpr size_t length = 50'000;
  std::string text;
  for (size_t i = 0; i < length; ++i)
    text += "\"x.a\"() : () -> ()\n";
  parse(text);
  addPattern("x.a", [](Operation *op, PatternRewriter &rewriter) {
    // Matches only the first operation of a block, and only if others follow. The split makes the
    // next operation the first of a new block, so it matches next.
    if (op != &op->getBlock()->front() || !op->getNextNode())
      return failure();
    rewriter.splitBlock(op->getBlock(), op->getNextNode());
    return success();
  });
  // The 49,999 splits together move about 1.25 billion operations, so visiting each moved
  // operation again would take far too long.
  TimeLimit limit;
  EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), takePatterns())));
  // Each operation ends up in a block of its own.
  EXPECT_EQ(body().size(), length);
  module.reset();  // The fixture would verify the module, but its blocks have no terminators.
}

/// Each merge moves all operations that earlier merges collected. Moving them one by one would take quadratic
/// time.
TEST_F(GreedyPatternDriverTest, MergesLongChainsOfBlocks) {
  constexpr size_t length = 50'000;
  std::string text = "\"x.holder\"() ({\n";
  for (size_t i = 1; i < length; ++i)
    text += "\"x.a\"() : () -> ()\n\"x.goto\"()[^" + std::to_string(i) + "] : () -> ()\n^" +
            std::to_string(i) + ":\n";
  text += "\"x.end\"() : () -> ()\n}) : () -> ()";
  for (bool isGreedy : {false, true}) {
    parse(text);
    addPattern("x.goto", [](Operation *op, PatternRewriter &rewriter) {
      // The successor must be read before the next step erases the operation that holds it.
      Block *block = op->getBlock(), *next = op->getSuccessor(0);
      // The jump has to go before the merge, or it would stand in the middle of the merged block.
      rewriter.eraseOp(op);
      rewriter.mergeBlocks(next, block);
      return success();
    });
    TimeLimit limit;
    if (isGreedy)
      EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), takePatterns())));
    else
      walkAndApplyPatterns(module.get(), takePatterns());
    // The 49,999 `x.a` and the final `x.end` are now in one block, and the jumps are gone.
    EXPECT_EQ(find("end")->getBlock()->size(), length);
  }
}

TEST_F(GreedyPatternDriverTest, StopsAtItsLimits) {
  // Each case has three operations to rename. One round renames them all, but nothing has yet
  // confirmed that no work is left, so the run doesn't converge. Limits of 0 and -1 rounds both
  // mean that nothing is done. With 2 rewrites the first operation keeps its name, because the
  // driver starts at the end. With 3 the limit is just enough, and the run converges.
  struct {
    int64_t iterations, rewrites;
    const char *outline;
    bool converges;
  } cases[] = {
      {10, GreedyRewriteConfig::noLimit, "b b b", true},
      {1, GreedyRewriteConfig::noLimit, "b b b", false},
      {0, GreedyRewriteConfig::noLimit, "a a a", false},
      {-1, GreedyRewriteConfig::noLimit, "a a a", false},
      {10, 2, "a b b", false},
      {10, 3, "b b b", true},
      {10, 0, "a a a", false},
      {10, 4, "b b b", true},
  };
  for (const auto &[iterations, rewrites, expected, converges] : cases) {
    parse(R"("x.a"() : () -> () "x.a"() : () -> () "x.a"() : () -> ())");
    addRenaming("x.a", "x.b");
    GreedyRewriteConfig config;
    config.maxIterations = iterations;
    config.maxNumRewrites = rewrites;
    bool changed = false;
    EXPECT_EQ(succeeded(applyPatternsGreedily(body(), takePatterns(), config, &changed)), converges);
    EXPECT_EQ(outline(), expected);
    // `changed` must be true also for runs that stop early, provided that they renamed something.
    EXPECT_EQ(changed, outline() != "a a a");
  }
}

// The two patterns for `x.a` have the same benefit, so the one added first wins. For `x.b` the one
// added last wins, because of its higher benefit.
TEST_F(GreedyPatternDriverTest, PrefersBenefitThenOrder) {
  parse(R"("x.a"() : () -> () "x.b"() : () -> ())");
  addRenaming("x.a", "x.first");
  addRenaming("x.a", "x.second");
  addRenaming("x.b", "x.plain");
  addPattern(
      "x.b",
      [](Operation *op, PatternRewriter &rewriter) {
        rewriter.replaceOp(op, makeLike(op, "x.better", rewriter));
        return success();
      },
      2);
  EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), takePatterns())));
  EXPECT_EQ(outline(), "first better");
}

TEST_F(GreedyPatternDriverTest, StrictnessLimitsTheRewrittenOperations) {
  // Only the first `x.a` is listed. With `ExistingOps`, it becomes `x.new`, and the driver leaves
  // that alone. With `ExistingAndNewOps`, the new operation is renamed as well, to `x.newer`. With
  // `AnyOp`, `x.user` is also visited, since its operand was replaced. The second `x.a` keeps its
  // name in all cases, because no rewrite touches it.
  struct {
    GreedyRewriteStrictness strictness;
    const char *outline;
  } cases[] = {
      {GreedyRewriteStrictness::ExistingOps, "new user a"},
      {GreedyRewriteStrictness::ExistingAndNewOps, "newer user a"},
      {GreedyRewriteStrictness::AnyOp, "newer woken a"},
  };
  for (const auto &[strictness, expected] : cases) {
    parse(R"(%0 = "x.a"() : () -> i32 "x.user"(%0) : (i32) -> () %1 = "x.a"() : () -> i32)");
    addRenaming("x.a", "x.new");
    addRenaming("x.new", "x.newer");
    addRenaming("x.user", "x.woken");
    GreedyRewriteConfig config;
    config.strictness = strictness;
    bool changed = false;
    bool allErased = false;
    EXPECT_TRUE(
        succeeded(applyOpPatternsGreedily({find("a")}, takePatterns(), config, &changed, &allErased)));
    EXPECT_EQ(outline(), expected);
    EXPECT_TRUE(changed);
    // The only listed operation was replaced, and this counts as erased.
    EXPECT_TRUE(allErased);
  }
}

TEST_F(GreedyPatternDriverTest, ReportsNoChangeForListsWithoutMatches) {
  parse(R"("x.a"() : () -> ())");
  bool changed = true;
  bool allErased = true;
  EXPECT_TRUE(succeeded(applyOpPatternsGreedily({}, {}, {}, &changed, &allErased)));
  // An empty list doesn't count as a list whose operations were all erased.
  EXPECT_FALSE(changed || allErased);
  // Set to true again, so that the driver has to reset both for a listed operation that doesn't
  // match.
  changed = allErased = true;
  EXPECT_TRUE(succeeded(applyOpPatternsGreedily({find("a")}, {}, {}, &changed, &allErased)));
  EXPECT_FALSE(changed || allErased);
}

TEST_F(GreedyPatternDriverTest, CountsNestedOperationsAsErased) {
  for (bool isListed : {false, true})
    for (bool isDropped : {false, true}) {
      parse(R"("x.a"() ({ "x.b"() ({ "x.c"() : () -> () }) : () -> () }) : () -> () "x.d"() : () -> ())");
      addPattern("x.b", [=](Operation *op, PatternRewriter &rewriter) {
        // Destroyed when the pattern returns, together with the blocks that were moved into it.
        // This is the second way in which `x.b` disappears, and `x.c` with it.
        Region dropped;
        if (isDropped)
          rewriter.inlineRegionBefore(*op->getParentRegion(), dropped, nullptr);
        else
          rewriter.eraseBlock(op->getBlock());
        return success();
      });
      // `x.c` is inside `x.b` and is never erased by itself, but the driver must count it too.
      std::vector<Operation *> listed = {find("c"), find("b")};
      if (isListed)
        listed.push_back(find("d"));
      // Starts with the opposite of the expected value, so the check fails if the driver doesn't
      // set it. `x.d` survives, so listing it makes the result false.
      bool allErased = isListed;
      EXPECT_TRUE(succeeded(applyOpPatternsGreedily(listed, takePatterns(), {}, nullptr, &allErased)));
      EXPECT_EQ(allErased, !isListed);
      EXPECT_EQ(outline(), "a{} d");
    }
}

TEST_F(GreedyPatternDriverTest, RewritesOnlyOperationsInTheScope) {
  // Runs the driver on the region of `start`, or, if `listed` is given, on a list with the module
  // and the first operation in the region of `listed`. The module lies outside the scopes used
  // here, so the driver must ignore it.
  auto rewrite = [&](dosk::StringRef scope, dosk::StringRef start, dosk::StringRef listed) {
    parse(R"(
      "x.a"() : () -> ()
      "x.outer"() ({ "x.a"() : () -> () "x.inner"() ({ "x.a"() : () -> () }) : () -> () }) : () -> ()
      "x.other"() ({ "x.a"() : () -> () }) : () -> ())");
    addRenaming("x.a", "x.b");
    GreedyRewriteConfig config;
    config.scope = &find(scope)->getRegion(0);
    if (listed.empty())
      EXPECT_TRUE(succeeded(applyPatternsGreedily(find(start)->getRegion(0), takePatterns(), config)));
    else
      EXPECT_TRUE(succeeded(applyOpPatternsGreedily(
          {module.get(), &find(listed)->getRegion(0).front().front()}, takePatterns(), config)));
    return outline();
  };
  // An `x.a` is renamed if it lies both in the scope and in what the driver was started on. If the
  // two don't overlap, as for `other`, nothing changes.
  EXPECT_EQ(rewrite("outer", "module", ""), "a outer{b inner{b}} other{a}");
  EXPECT_EQ(rewrite("outer", "inner", ""), "a outer{a inner{b}} other{a}");
  EXPECT_EQ(rewrite("outer", "other", ""), "a outer{a inner{a}} other{a}");
  EXPECT_EQ(rewrite("outer", "", "inner"), "a outer{a inner{b}} other{a}");
  EXPECT_EQ(rewrite("outer", "", "other"), "a outer{a inner{a}} other{a}");
}

/// A pattern moves both "x.a" out of the region. Before that, `applyPatternsGreedily` renames the last "x.a",
/// but `walkAndApplyPatterns` the first one. The "x.a" that was not renamed yet must keep its name after the
/// move.
TEST_F(GreedyPatternDriverTest, IgnoresOperationsMovedOutOfTheRegion) {
  for (bool isGreedy : {false, true}) {
    parse(R"("x.holder"() ({ "x.a"() : () -> () "x.out"() : () -> () "x.a"() : () -> () }) : () -> ())");
    addPattern("x.out", [](Operation *op, PatternRewriter &rewriter) {
      Operation *holder = op->getParentOp();
      // Both neighbours go directly before the holder, one after the other, so they keep their
      // order. The root must stay until both were reached through it.
      rewriter.moveOpBefore(op->getPrevNode(), holder);
      rewriter.moveOpBefore(op->getNextNode(), holder);
      rewriter.eraseOp(op);
      return success();
    });
    addRenaming("x.a", "x.b");
    if (isGreedy)
      EXPECT_TRUE(succeeded(applyPatternsGreedily(find("holder")->getRegion(0), takePatterns())));
    else
      walkAndApplyPatterns(find("holder"), takePatterns());
    EXPECT_EQ(outline(), isGreedy ? "a b holder{}" : "b a holder{}");
  }
}

TEST_F(GreedyPatternDriverTest, RefusesConversionPatterns) {
  struct Conversion : ConversionPattern {
    explicit Conversion(PYXOContext *context) : ConversionPattern("x.a", 1, context) {}
  };
  parse(R"("x.a"() : () -> ())");
  patterns.add<Conversion>(&context);
  // A regular expression that leaves the start of the name open, so that it fits the local class
  // as well as the patterns that the dialect adds.
  const char *refusal =
      "conversion pattern '.*Conversion' is applied by a driver that is no dialect conversion";
  EXPECT_DEATH((void)applyPatternsGreedily(body(), takePatterns()), refusal);

  context.getOrLoadDialect<cf::ControlFlowDialect>();
  parse(R"("x.a"() ({ "cf.br"()[^1] : () -> () ^1: "x.end"() : () -> () }) : () -> ())");
  TypeConverter converter;
  ConversionTarget target(&context);
  cf::populateCFStructuralTypeConversionsAndLegality(converter, patterns, target);
  EXPECT_DEATH((void)applyPatternsGreedily(body(), takePatterns()), refusal);
}

/// A pattern may erase operations that the driver has not visited yet.
TEST_F(GreedyPatternDriverTest, PatternsMayEraseUnvisitedOperations) {
  const char *input = R"(
    "x.a"() : () -> () "x.a"() : () -> () "x.a"() : () -> () "x.a"() : () -> ()
    "x.holder"() ({ "x.a"() ({ "x.a"() : () -> () }) : () -> () "x.a"() : () -> () }) : () -> ()
    %0 = "x.a"() : () -> i32
    "x.user"(%0) : (i32) -> ())";
  auto addPatterns = [&] {
    addPattern("x.a", [](Operation *op, PatternRewriter &rewriter) {
      // The list fetches both neighbours before the loop erases one of them. At the ends of a
      // block, one of them is null.
      for (Operation *neighbour : {op->getPrevNode(), op->getNextNode()})
        if (neighbour && neighbour->getName() == op->getName())
          rewriter.eraseOp(neighbour);
      rewriter.eraseOp(op);
      return success();
    });
    addPattern("x.holder", [](Operation *op, PatternRewriter &rewriter) {
      // Lets the run end: a second visit finds no block, and `front` must not be called on an
      // empty region.
      if (op->getRegion(0).empty())
        return failure();
      rewriter.eraseBlock(&op->getRegion(0).front());
      return success();
    });
  };
  // All "x.a" are erased. The result of the last one still has a user, which gets a placeholder instead: the
  // result of a cast without inputs.
  for (bool topDown : {false, true}) {
    parse(input);
    addPatterns();
    GreedyRewriteConfig config;
    config.useTopDownTraversal = topDown;
    EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), takePatterns(), config)));
    EXPECT_EQ(outline(), "holder{} unrealized_conversion_cast user");
  }
  parse(input);
  addPatterns();
  walkAndApplyPatterns(module.get(), takePatterns());
  EXPECT_EQ(outline(), "holder{} unrealized_conversion_cast user");
}

/// A pattern may fill a region for a new operation, and then fail without creating the operation.
TEST_F(GreedyPatternDriverTest, NeverVisitsRegionsWithoutAnOperation) {
  parse(R"("x.a"() : () -> ())");
  addPattern("x.a", [](Operation *op, PatternRewriter &rewriter) {
    // The state owns the region until an operation is created from it. That never happens here, so
    // the region and the `x.inner` in it are destroyed on return, although the driver was told of
    // the new operation.
    OperationState state(op->getLoc(), "x.holder");
    // Moves the insertion point into the region, so the next operation is created there and not
    // beside the root.
    rewriter.createBlock(state.addRegion());
    rewriter.create(op->getLoc(), "x.inner", {});
    return failure();
  });
  addPattern("x.inner", [](Operation *, PatternRewriter &) {
    ADD_FAILURE() << "the operation no longer exists";
    return failure();
  });
  EXPECT_TRUE(succeeded(applyOpPatternsGreedily({find("a")}, takePatterns())));
}

/// Going up, the driver postpones the visit of "x.many", because the operation that defines its operands is
/// still to be visited. Here "x.many" is erased before its visit, together with the operation around it.
TEST_F(GreedyPatternDriverTest, PatternsMayErasePostponedOperations) {
  parse(R"(
    "x.first"() : () -> ()
    "x.holder"() ({
      %0 = "x.a"() : () -> i32
      "x.many"(%0, %0, %0, %0, %0) : (i32, i32, i32, i32, i32) -> ()
    }) : () -> ())");
  addPattern("x.first", [](Operation *op, PatternRewriter &rewriter) {
    // After the holder is erased, nothing follows `x.first`. The pattern must then fail, or it
    // would pass null to `eraseOp`.
    if (!op->getNextNode())
      return failure();
    rewriter.eraseOp(op->getNextNode());
    return success();
  });
  addPattern("x.many", [&](Operation *, PatternRewriter &) {
    ADD_FAILURE() << "the operation no longer exists";
    return failure();
  });
  EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), takePatterns())));
  EXPECT_EQ(outline(), "first");
}

TEST_F(GreedyPatternDriverTest, AWalkVisitsEachOperationOnce) {
  parse(R"("x.a"() ({ "x.a"() : () -> () }) : () -> () "x.b"() : () -> ())");
  std::vector<std::string> visited;
  addPattern("x.a", [&](Operation *op, PatternRewriter &rewriter) {
    // Records the region as it is at the start of each visit. The inner `x.a` comes first and sees
    // only itself. The outer one then sees the copy that the first visit made.
    visited.push_back(outline(*op->getParentRegion()));
    // Announces a change without making one. The walk must not visit the operation again for this,
    // nor visit the copy made next.
    rewriter.modifyOpInPlace(op, [] {});
    rewriter.clone(*op);
    return success();
  });
  addPattern("x.b", [](Operation *op, PatternRewriter &rewriter) {
    // Moves `x.b` between the outer `x.a` and its copy. The walk must not be led to either of them
    // again.
    rewriter.moveOpBefore(op, op->getPrevNode());
    return success();
  });
  walkAndApplyPatterns(module.get(), takePatterns());
  EXPECT_EQ(visited, (std::vector<std::string>{"a", "a{a a} b"}));
  EXPECT_EQ(outline(), "a{a a} b a{a a}");
}

// Constants.

/// A pattern may change a constant that the driver recorded for reuse, even without notifying the driver.
TEST_F(GreedyPatternDriverTest, ChangedConstantsAreNotReusedForTheOldNumber) {
  for (bool isAnnounced : {false, true}) {
    parse(R"(
      %0 = "t.constant"() {value = 1 : i32} : () -> i32
      %1 = "x.change"(%0) : (i32) -> i32
      "x.user"(%1) : (i32) -> ())");
    addPattern("x.change", [&](Operation *op, PatternRewriter &rewriter) {
      Operation *constant = op->getOperand(0).getDefiningOp();
      // The copy is made before the change, so it keeps the number 1 while the original gets 2.
      Operation *copy = rewriter.clone(*constant);
      // Writes to the operation directly, so the driver learns of the change only if it is
      // announced below.
      constant->setAttr("value", rewriter.getI32IntegerAttr(2));
      if (isAnnounced)
        rewriter.finalizeOpModification(constant);
      rewriter.replaceOp(op, copy);
      return success();
    });
    GreedyRewriteConfig config;
    // The driver has to meet the constant before `x.change`, so that the number 1 is already
    // recorded for it.
    config.useTopDownTraversal = true;
    EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), takePatterns(), config)));
    // If the driver still took the original for the constant 1, it would replace the copy by it,
    // and the user would get 2.
    EXPECT_EQ(find("user")->getOperand(0).getDefiningOp()->getAttr("value"), IntegerAttr::get(i32, 1));
  }
}

TEST_F(GreedyPatternDriverTest, ConstantsStayInTheirFunction) {
  parse(R"(
    "builtin.module"() ({
      %0 = "t.constant"() {value = 1 : i32} : () -> i32
      %1 = "t.copy"(%0) : (i32) -> i32
      "x.user"(%0, %1) : (i32, i32) -> ()
    }) : () -> ()
    "builtin.module"() ({
      %0 = "t.constant"() {value = 1 : i32} : () -> i32
      "x.deep"() ({ %1 = "t.copy"(%0) : (i32) -> i32 "x.user"(%0, %1) : (i32, i32) -> () }) : () -> ()
    }) : () -> ())");
  GreedyRewriteConfig config;
  EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), {}, config)));
  // Each "t.copy" is gone, and its user takes the constant of its own module. The one in `x.deep`
  // uses the constant outside that region, so no second one is needed there. The two modules share
  // nothing, although their constants are equal.
  EXPECT_EQ(outline(), "module{constant user} module{constant deep{user}}");
}

/// Folds every operation to its first operand.
struct FirstOperandFolding : DialectFoldInterface {
  using DialectFoldInterface::DialectFoldInterface;
  dosk::LogicalResult fold(Operation *op, dosk::ArrayRef<Attribute>,
                           dosk::SmallVectorImpl<OpFoldResult> &results) const override {
    // Gives a single value, so this suits operations with one result and at least one operand,
    // like the "t.parts" in the test below.
    results.push_back(op->getOperand(0));
    return success();
  }
};

TEST_F(GreedyPatternDriverTest, TheDialectFoldsOperationsThatDoNotFoldThemselves) {
  context.getOrLoadDialect<FoldingDialect>()->addInterfaces<FirstOperandFolding>();
  parse(R"(
    %0:2 = "x.make"() : () -> (i32, i32)
    %1 = "t.parts"(%0#0, %0#1) : (i32, i32) -> i32
    %2 = "t.parts"(%0#1) : (i32) -> i32
    "x.user"(%1, %2) : (i32, i32) -> ())");
  EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), {})));
  // `%1` became `%0#0` and `%2` became `%0#1`, so the user now takes both values directly from
  // `x.make`.
  EXPECT_EQ(outline(), "make user");
}

}  // namespace
