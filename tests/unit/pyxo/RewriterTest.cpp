/*
 * Checks how a rewriter changes small parsed programs, what it tells its listener and where its
 * insertion point ends up. A typical test parses a text, looks up operations by name with `find`,
 * applies a change and compares the outline of the program, often together with the lines in
 * `Log`. The log accumulates over a test, so lines from earlier steps must be cleared before a
 * change is measured on its own.
 */
#include "RewritingTest.h"

using namespace pyxo;

namespace {

std::string getName(Operation *op) { return op->getName().stripDialect().str(); }

/// Records all notifications. Reads the operations and blocks that they name, which must still exist.
struct Log : RewriterBase::Listener {
  std::vector<std::string> lines;

  // `previous` is unset for a new operation. For a moved one it is the old position: before an
  // operation, or at the end of a block. Splitting a block at `c` first takes `c` from before `d`,
  // and then `d`, now last in what is moved, from an end.
  void notifyOperationInserted(Operation *op, OpBuilder::InsertPoint previous) override {
    std::string from;
    if (previous.getOperation())
      from = " from before " + getName(previous.getOperation());
    else if (previous.isSet())
      from = " from an end";
    lines.push_back("insert " + getName(op) + from);
  }
  void notifyBlockInserted(Block *block, Region *previous, Block *previousNext) override {
    // The block must already be linked into its new region when the listener hears of it.
    // `previousNext` is the block that followed it in the old region, so it is null for the last
    // one.
    EXPECT_TRUE(block->getParent());
    lines.push_back(std::string("insert block") + (previous ? " moved" : "") +
                    (previousNext ? " from the middle" : ""));
  }
  void notifyBlockErased(Block *block) override {
    // The size shows what the block still holds at this moment: 1 if it is erased with its
    // content, 0 after a merge has moved everything out.
    lines.push_back("erase block of " + std::to_string(block->size()));
  }
  void notifyOperationModified(Operation *op) override { lines.push_back("modify " + getName(op)); }
  void notifyOperationReplaced(Operation *op, ValueRange values) override {
    lines.push_back("replace " + getName(op) + " by " + std::to_string(values.size()));
  }
  void notifyOperationErased(Operation *op) override { lines.push_back("erase " + getName(op)); }
};

class RewriterTest : public RewritingTest {
protected:
  using Lines = std::vector<std::string>;

  Region &getRegion(dosk::StringRef name) { return find(name)->getRegion(0); }

  // Declared before the rewriter, which uses its address, so that it is created first and
  // destroyed last.
  Log log;
  PatternRewriter rewriter{&context, &log};
};

/// Each change is reported once, for the outermost operation or block that is created, moved or erased.
TEST_F(RewriterTest, NotifiesTheListenerOfEachChange) {
  struct Case {
    const char *what;
    std::function<void()> change;
    const char *outline;
    Lines lines;
  };
  // The changes capture this variable by reference. The loop below sets it to the `user` of the
  // current program before it runs a change.
  Operation *user = nullptr;
  // `user` takes the result of `b` twice, so replacing `b` logs "modify user" once for each
  // operand. What is nested in `b` isn't logged when `b` is erased or cloned.
  const Case cases[] = {
      {"create",
       [&] {
         rewriter.setInsertionPoint(find("b"));
         rewriter.create(find("b")->getLoc(), "x.new", {});
       },
       "a new b{c d | e} user end",
       {"insert new"}},
      {"replace",
       [&] { rewriter.replaceOp(find("b"), find("a")); },
       "a user end",
       {"replace b by 1", "modify user", "modify user", "erase b"}},
      {"replace with an operand of its own",
       [&] { rewriter.replaceOp(find("b"), find("b")->getOperands()); },
       "a user end",
       {"replace b by 1", "modify user", "modify user", "erase b"}},
      {"replace uses only",
       [&] { rewriter.replaceAllOpUsesWith(find("b"), find("a")->getResults()); },
       "a b{c d | e} user end",
       {"replace b by 1", "modify user", "modify user"}},
      {"replace some uses",
       [&] {
         // Starts as true, so the check below proves that the call wrote to it. Operand 0 is
         // filtered out and keeps `b`, hence not all uses are replaced.
         bool all = true;
         rewriter.replaceUsesWithIf(
             find("b")->getResult(0), find("a")->getResult(0),
             [](OpOperand &use) { return use.getOperandNumber() == 1; }, &all);
         EXPECT_FALSE(all);
       },
       "a b{c d | e} user end",
       {"modify user"}},
      {"erase what is used",
       [&] { rewriter.eraseOp(find("b")); },
       "a unrealized_conversion_cast user end",
       {"erase b"}},
      {"erase what holds something that is used",
       [&] {
         // Operand 0 now uses the argument of the block of `e`, while operand 1 still uses the
         // result of `b`. Erasing `b` removes both values, so two casts take their place. This
         // direct change isn't logged.
         user->setOperand(0, find("e")->getOperand(0));
         rewriter.eraseOp(find("b"));
       },
       "a unrealized_conversion_cast unrealized_conversion_cast user end",
       {"erase b"}},
      {"erase a block that is used",
       [&] { rewriter.eraseBlock(find("e")->getBlock()); },
       "a b{c d | e} user end",
       {}},
      {"erase a block",
       [&] {
         // `d` names the block of `e` as its successor. While `d` exists, erasing that block does
         // nothing, as the previous case shows.
         rewriter.eraseOp(find("d"));
         rewriter.eraseBlock(find("e")->getBlock());
       },
       "a b{c} user end",
       {"erase d", "erase block of 1"}},
      {"move before",
       [&] { rewriter.moveOpBefore(find("end"), find("c")); },
       "a b{end c d | e} user",
       {"insert end from an end"}},
      {"move after",
       [&] { rewriter.moveOpAfter(find("c"), find("a")); },
       "a c b{d | e} user end",
       {"insert c from before d"}},
      {"move to where it is",
       [&] {
         // None of these moves changes the order: `a` is already before `b`, `b` is already after
         // `a`, and the last call names `b` twice.
         rewriter.moveOpBefore(find("a"), find("b"));
         rewriter.moveOpAfter(find("b"), find("a"));
         rewriter.moveOpAfter(find("b"), find("b"));
       },
       "a b{c d | e} user end",
       {}},
      {"clone",
       [&] {
         rewriter.setInsertionPoint(find("user"));
         rewriter.clone(*find("b"));
       },
       "a b{c d | e} b{c d | e} user end",
       {"insert b"}},
      {"clone a region into itself",
       [&] { rewriter.cloneRegionBefore(getRegion("b"), getRegion("b"), nullptr); },
       "a b{c d | e | c d | e} user end",
       {"insert block", "insert block"}},
      {"split a block",
       [&] { rewriter.splitBlock(find("c")->getBlock(), find("c")); },
       "a b{ | c d | e} user end",
       {"insert block", "insert c from before d", "insert d from an end"}},
      {"add the terminator that a text omits",
       [&] {
         // Clearing the region directly isn't logged. It leaves no block at all, so the call below
         // has to create a block as well as the terminator.
         getRegion("b").clear();
         impl::ensureRegionTerminator(getRegion("b"), rewriter, find("b")->getLoc(),
                                      [](OpBuilder &, Location location) {
                                        // The callback ignores its builder and returns an
                                        // operation that isn't in a block yet. The caller inserts
                                        // it, which gives the single line "insert e".
                                        OperationState state(location, "x.e");
                                        return Operation::create(state);
                                      });
       },
       "a b{e} user end",
       {"insert block", "insert e"}},
      {"merge blocks",
       [&] { rewriter.mergeBlocks(find("e")->getBlock(), find("c")->getBlock(), find("a")->getResults()); },
       "a b{c d e} user end",
       {"modify e", "insert e from an end", "modify d", "erase block of 0"}},
      {"move the blocks of a region",
       [&] {
         // A temporary home outside the program. The blocks must be moved back before it goes out
         // of scope. Each direction moves the first block "from the middle", as the second still
         // follows it, and then the second.
         Region detached;
         rewriter.inlineRegionBefore(getRegion("b"), detached, nullptr);
         rewriter.inlineRegionBefore(detached, getRegion("b"), nullptr);
       },
       "a b{c d | e} user end",
       {"insert block moved from the middle", "insert block moved", "insert block moved from the middle",
        "insert block moved"}},
  };
  for (const Case &test : cases) {
    SCOPED_TRACE(test.what);
    parse(R"(
      %0 = "x.a"() : () -> i32
      %1 = "x.b"(%0) ({
        "x.c"() : () -> ()
        "x.d"(%0)[^next] : (i32) -> ()
      ^next(%2: i32):
        "x.e"(%2) : (i32) -> ()
      }) : (i32) -> i32
      "x.user"(%1, %1) : (i32, i32) -> ()
      "x.end"() : () -> ())");
    user = find("user");
    // The old insertion point lies in the program of the previous case, which `parse` has just
    // replaced.
    rewriter.clearInsertionPoint();
    log.lines.clear();
    test.change();
    EXPECT_EQ(outline(), test.outline);
    EXPECT_EQ(log.lines, test.lines);
    // The program can't be verified here, because merged blocks leave "x.d" without its successor. But the
    // operands must exist.
    EXPECT_TRUE(user->getOperand(0) && user->getOperand(1));
  }
}

TEST_F(RewriterTest, PlainListenersHearOnlyOfInsertions) {
  // Derives from the listener of the builder, not from that of the rewriter, so it has no
  // functions for replacements, erasures or failed matches.
  struct : OpBuilder::Listener {
    int insertions = 0;
    void notifyOperationInserted(Operation *, OpBuilder::InsertPoint) override { ++insertions; }
  } plain;
  parse(R"(%0 = "x.a"() : () -> i32 "x.user"(%0) : (i32) -> ())");
  PatternRewriter other(&context, &plain);
  other.setInsertionPoint(find("a"));
  // `makeLike` runs first and inserts "x.b" before `a`, which is the one insertion counted. The
  // replacement and the erasure of `a` go unheard.
  other.replaceOp(find("a"), makeLike(find("a"), "x.b", other));
  EXPECT_TRUE(
      failed(other.notifyMatchFailure(find("b"), [](Diagnostic &) { ADD_FAILURE() << "nobody asked"; })));
  EXPECT_EQ(plain.insertions, 1);
}

/// New operations can still be created after the operation at the insertion point was erased or moved.
TEST_F(RewriterTest, TheInsertionPointOutlivesItsOperation) {
  parse(R"("x.a"() ({ "x.b"() : () -> () }) : () -> () "x.c"() : () -> ())");
  // This position is inside `a`. When `a` is erased, it has to move out to where `a` was, which is
  // before `c`.
  rewriter.setInsertionPointToEnd(find("b")->getBlock());
  rewriter.eraseOp(find("a"));
  rewriter.create(find("c")->getLoc(), "x.new", {});
  EXPECT_EQ(outline(), "new c");
  rewriter.setInsertionPoint(find("new"));
  // The insertion point follows the moved operation. If it stayed behind, the outline would be
  // "newer c new".
  rewriter.moveOpAfter(find("new"), find("c"));
  rewriter.create(find("c")->getLoc(), "x.newer", {});
  EXPECT_EQ(outline(), "c newer new");
}

/// The insertion point that a guard restores is still valid if its operation was erased or moved.
TEST_F(RewriterTest, GuardsRestoreAValidInsertionPoint) {
  // The position to restore is before `b`. It passes to `c` if `b` is erased, to what follows `a`
  // if `a` is erased, and goes along with `b` if `b` is moved, alone or with its block.
  const std::pair<std::function<void()>, const char *> cases[] = {
      {[&] { rewriter.eraseOp(find("b")); }, "a{new c} d"},
      {[&] { rewriter.eraseOp(find("a")); }, "new d"},
      {[&] { rewriter.eraseBlock(find("b")->getBlock()); }, "a{} d"},
      {[&] { rewriter.moveOpBefore(find("b"), find("d")); }, "a{c} new b d"},
      {[&] { rewriter.inlineBlockBefore(find("b")->getBlock(), find("d")); }, "a{} new b c d"},
  };
  for (const auto &[change, expected] : cases) {
    parse(R"("x.a"() ({ "x.b"() : () -> () "x.c"() : () -> () }) : () -> () "x.d"() : () -> ())");
    rewriter.setInsertionPoint(find("b"));
    {
      // The outer guard saves the position before `b`, the inner one that before `d`. The
      // rewriter's own point is then cleared, so during the change only the guards hold positions,
      // and these must be updated too. The inner guard restores first, so the outer one decides
      // where "x.new" goes.
      OpBuilder::InsertionGuard guard(rewriter);
      rewriter.setInsertionPoint(find("d"));
      OpBuilder::InsertionGuard inner(rewriter);
      rewriter.clearInsertionPoint();
      change();
    }
    // If the block was erased, there is no insertion point.
    if (rewriter.getInsertionBlock())
      rewriter.create(find("d")->getLoc(), "x.new", {});
    EXPECT_EQ(outline(), expected);
  }
}

/// A caller may erase the operation at the insertion point without notifying the builder.
TEST_F(RewriterTest, GuardsAcceptErasedInsertionPoints) {
  parse(R"("x.a"() : () -> () "x.b"() : () -> ())");
  OpBuilder builder(find("a"));
  find("a")->erase();
  {
    // Saves and restores the position of `a`, which no longer exists. Between the two, a valid
    // position is set before anything is created.
    OpBuilder::InsertionGuard guard(builder);
    builder.setInsertionPoint(find("b"));
    builder.create(find("b")->getLoc(), "x.new", {});
  }
  EXPECT_EQ(outline(), "new b");
}

TEST_F(RewriterTest, NewBlocksNeedNoLocationsAndMayStayInTheirRegion) {
  parse(R"("x.a"() ({ "x.b"() : () -> () }) : () -> ())");
  Block *block = rewriter.createBlock(&getRegion("a"), nullptr, {i32, i32});
  // No locations were passed, so the arguments take that of the operation that holds the region.
  EXPECT_EQ(block->getArgument(1).getLoc(), find("a")->getLoc());
  log.lines.clear();
  // The blocks are already at the end of this region, so nothing moves and nothing is logged.
  rewriter.inlineRegionBefore(getRegion("a"), getRegion("a"), nullptr);
  EXPECT_EQ(outline(), "a{b | }");
  EXPECT_EQ(log.lines, Lines());
}

TEST_F(RewriterTest, EveryPatternHasAName) {
  // A pattern made from a function is named after its root operation. `addRenaming` adds an object
  // of a pattern class, which is named after that class.
  patterns.add<ConstantOp>([](ConstantOp, PatternRewriter &) { return dosk::failure(); });
  patterns.add("x.a", [](Operation *, PatternRewriter &) { return dosk::failure(); });
  addRenaming("x.a", "x.b");
  Lines names;
  for (const std::unique_ptr<RewritePattern> &pattern : patterns.getNativePatterns())
    names.push_back(pattern->getDebugName().str());
  EXPECT_EQ(names, Lines({"t.constant", "x.a", "pyxo::RewritingTest::FunctionPattern"}));
}

TEST_F(RewriterTest, CreateOrFoldReportsOnlyRemainingOperations) {
  parse(R"(
    %0 = "t.constant"() {value = 1 : i32} : () -> i32
    %1 = "x.a"() : () -> i32
    "x.end"() : () -> ())");
  Value constant = find("constant")->getResult(0);
  Value unknown = find("a")->getResult(0);
  rewriter.setInsertionPoint(find("end"));
  Location location = find("end")->getLoc();

  // The copy folds to the attribute 1, for which the dialect creates a new constant at the
  // insertion point. The copy itself is dropped, and the log never mentions it.
  Value folded = rewriter.createOrFold<CopyOp>(location, i32, constant);
  EXPECT_EQ(folded.getDefiningOp()->getAttr("value"), IntegerAttr::get(i32, 1));
  EXPECT_EQ(outline(), "constant a constant end");
  // The operand isn't constant, so the fold gets a null attribute and yields nothing.
  Value kept = rewriter.createOrFold<CopyOp>(location, i32, unknown);
  EXPECT_EQ(kept.getDefiningOp()->getOperand(0), unknown);
  // The operation folds in place, so it stays.
  Value changed = rewriter.createOrFold<FlipOp>(location, i32);
  // Each fold toggles "on", and a new operation starts without it. A second fold would have
  // removed it again.
  EXPECT_TRUE(changed.getDefiningOp()->getAttr("on"));
  // The listener was notified of the operation in the body. So "t.body" isn't folded, but stays.
  rewriter.createOrFold<BodyOp>(location, unknown);
  EXPECT_EQ(outline(), "constant a constant copy flip body{inner} end");
  // `BodyOp::build` fills the body before the operation itself is inserted, so "insert body" comes
  // last.
  EXPECT_EQ(log.lines, (Lines{"insert constant", "insert copy", "insert flip", "insert block", "insert inner",
                              "insert body"}));
}

}  // namespace
