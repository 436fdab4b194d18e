// Compares the greedy pattern driver with a slow but simple driver, on random programs. Also runs the other
// drivers on them.

#include <algorithm>
#include <unordered_set>

#include "RewritingTest.h"
#include "pyxo/ir/Folding.h"
#include "pyxo/text/Printer.h"
#include "tests/random-support/Dice.h"

using namespace pyxo;
using dosk::failure;
using dosk::success;

namespace {

// The reference driver's fold compares this text before and after a fold, and printNormalized uses
// it for the final comparison, so two programs count as equal when they print alike.
std::string print(Operation *op) {
  std::string text;
  dosk::raw_string_ostream stream(text);
  printOperation(op, stream);
  return text;
}

/// Folds operations and applies patterns, one at a time, and starts from the beginning after each change.
class ReferenceDriver {
public:
  ReferenceDriver(Operation *root, const FrozenRewritePatternSet &patterns)
      : root(root), patterns(patterns), rewriter(root->getContext()) {}

  // Ends when a full pass over the program finds nothing to fold or rewrite. Patterns that undo
  // each other would keep it running forever.
  bool run() {
    bool hasChanged = false;
    while (changeFirst())
      hasChanged = true;
    return hasChanged;
  }

private:
  bool changeFirst() {
    // The operations are collected before anything changes. any_of stops at the first change, so
    // pointers to operations which that change erased are not used afterwards.
    std::vector<Operation *> operations;
    root->getRegion(0).walk([&](Operation *op) { operations.push_back(op); });
    return std::ranges::any_of(operations, [&](Operation *op) { return fold(op) || rewrite(op); });
  }

  // Returns true only if the program changed. The caller must not touch the operation after that,
  // since it may have been replaced.
  bool fold(Operation *op) {
    if (!op->isRegistered())
      return false;
    std::string before = print(op);
    dosk::SmallVector<OpFoldResult, 4> answers;
    if (failed(foldWithConstants(op, answers)))
      return false;
    // Success without answers stands for a fold in place. The text decides whether it did
    // anything; otherwise a fold that succeeds without an effect would make run() loop forever.
    if (answers.empty())
      return print(op) != before;
    dosk::SmallVector<Value, 4> replacements;
    for (size_t i = 0; i < answers.size(); ++i) {
      if (Attribute constant = answers[i].getAttribute()) {
        // Each constant answer gets its own new operation in the block of the folded one, even if
        // an equal constant exists. printNormalized evens out this difference from the greedy
        // driver.
        Operation *made = makeFoldedConstant(op, constant, op->getResult(i).getType());
        op->getBlock()->insert(op, made);
        replacements.push_back(made->getResult(0));
      } else {
        replacements.push_back(answers[i].getValue());
      }
    }
    rewriter.replaceOp(op, ValueRange(replacements));
    return true;
  }

  bool rewrite(Operation *op) {
    return std::ranges::any_of(patterns.getPatternsFor(op->getName()), [&](const RewritePattern *pattern) {
      // Set anew for each pattern, because one that was tried before may have moved the insertion
      // point.
      rewriter.setInsertionPoint(op);
      return succeeded(pattern->matchAndRewrite(op, rewriter));
    });
  }

  Operation *root;
  // Held by reference, so the pattern set must outlive the driver.
  const FrozenRewritePatternSet &patterns;
  PatternRewriter rewriter;
};

/// Checks that the listener was notified of each new operation near a change: beside the changed operation,
/// around it, among its users, and among the operations that define its operands.
class KnownOperations : public RewriterBase::Listener {
public:
  explicit KnownOperations(Operation *root) { add(root); }

  void notifyOperationInserted(Operation *op, OpBuilder::InsertPoint) override {
    // Added before the check, because the check also looks up the operation itself. Operations
    // nested in its regions become known along with it.
    add(op);
    check(op);
  }
  /// Doesn't check the operations. If several blocks are copied, the users of a value may be in a block of
  /// which the listener is notified later.
  void notifyBlockInserted(Block *block, Region *, Block *) override {
    for (Operation &op : *block)
      add(&op);
  }
  void notifyBlockErased(Block *block) override {
    // Erased operations must be forgotten. A later operation could get the same address and would
    // then pass as known without a notification.
    for (Operation &op : *block)
      remove(&op);
  }
  void notifyOperationModified(Operation *op) override { check(op); }
  void notifyOperationErased(Operation *op) override {
    // The check comes first, while the operation still counts as known.
    check(op);
    remove(op);
  }

private:
  void add(Operation *op) {
    op->walk([&](Operation *nested) { known.insert(nested); });
  }
  void remove(Operation *op) {
    op->walk([&](Operation *nested) { known.erase(nested); });
  }
  void check(Operation *op) {
    // The neighbours are null at either end of a block, and operands that aren't results of an
    // operation have no defining one. checkKnown accepts null for these cases.
    for (Operation *beside : {op, op->getPrevNode(), op->getNextNode(), op->getParentOp()})
      checkKnown(beside);
    for (Operation *user : op->getUsers())
      checkKnown(user);
    for (Value operand : op->getOperands())
      checkKnown(operand.getDefiningOp());
  }
  void checkKnown(Operation *op) {
    EXPECT_TRUE(!op || known.contains(op)) << "an operation was not announced";
  }

  std::unordered_set<Operation *> known;
};

/// Generates the text of a program with nested regions, branches, constants, and operations that fold or
/// match a pattern.
class RandomProgram {
public:
  // The same seed gives the same text. The first line defines %0, so the list of values is never
  // empty when an operand is chosen from it.
  explicit RandomProgram(uint64_t seed) : dice(seed) {
    std::vector<std::string> values;
    addValue("x.source", "()", "", "", values);
    addOperations(values, 0);
  }

  std::string text;

private:
  using Values = std::vector<std::string>;

  // Appends one line and makes its result available to later operations. For example, the first
  // call writes %0 = "x.source"() : () -> i32. The types are those of the operands; the result is
  // an i32 in each case.
  void addValue(const std::string &name, const std::string &operands, const std::string &attributes,
                const std::string &types, Values &values) {
    values.push_back("%" + std::to_string(valueCount++));
    text += values.back() + " = \"" + name + "\"" + operands + attributes + " : (" + types + ") -> i32\n";
  }

  void addOperations(Values &values, unsigned depth) {
    static const std::vector<std::string> unary = {
        "t.copy", "t.again",   "t.again", "t.parts", "t.shorten", "x.shorten", "x.through",
        "x.mark", "x.look_up", "x.old",   "x.clone", "x.split",   "x.wrap"};
    // The operand's index comes from two nested rolls. With four values, index 0 is possible
    // whatever the inner roll gives, but index 3 only if the inner roll is 3.
    for (size_t count = 1 + dice.roll(7); count > 0; --count) {
      // Prefers the first values, so that they get many uses.
      const std::string &value = values[dice.roll(1 + dice.roll(values.size()))];
      switch (dice.roll(8)) {
      case 0:
        addValue("x.source", "()", dice.roll(2) ? " {mark}" : "", "", values);
        break;
      case 1:
        addValue("t.constant", "()", " {value = " + std::to_string(dice.roll(2)) + " : i32}", "", values);
        break;
      case 2:
        text += "\"x.use\"(" + value + ", " + dice.choose(values) + ") : (i32, i32) -> ()\n";
        break;
      case 3:
        // Limits the nesting to three regions. At the deepest level, an operation that uses all
        // visible values takes the place of another region.
        if (depth < 3)
          addRegion(values, depth + 1);
        else
          useAll(values);
        break;
      default:
        addValue(dice.choose(unary), "(" + value + ")", "", "i32", values);
      }
    }
  }

  void useAll(const Values &values) {
    std::string operands = values.front(), types = "i32";
    for (size_t i = 1; i < values.size(); ++i) {
      operands += ", " + values[i];
      types += ", i32";
    }
    text += "\"x.mark\"(" + operands + ") : (" + types + ") -> ()\n";
  }

  // Takes the values by copy, so that those defined inside the region can't be used after it,
  // where they would be out of scope.
  void addRegion(Values values, unsigned depth) {
    // The last two entries contain quotes. With the quotes added below, they become two operations
    // in a row, such as "x.take_body"() : () -> () followed by "x.body"() with the region. Their
    // patterns rely on this order.
    static const std::vector<std::string> names = {"x.inline",
                                                   "x.inline",
                                                   "x.holder",
                                                   "x.copy_body",
                                                   "x.take_body\"() : () -> () \"x.body",
                                                   "x.drop_body\"() : () -> () \"x.body"};
    text += "\"" + dice.choose(names) + "\"() ({\n";
    // The labels are reserved before the blocks are filled, because nested regions take labels
    // too. If the first label is 1 and there are three blocks, the branches use ^2 and ^3, and a
    // nested region starts at 4.
    size_t firstLabel = labelCount, blocks = 1 + dice.roll(4);
    labelCount += blocks;
    auto label = [&](size_t block) { return "^" + std::to_string(firstLabel + block); };
    bool isBypassed = false;
    for (size_t block = 0; block < blocks; ++block) {
      if (block > 0)
        text += label(block) + ":\n";
      Values visible = values;
      addOperations(visible, depth);
      // Here isBypassed still tells whether the previous block can jump past this one. If block 0
      // branches to blocks 1 and 2, block 2 may run without block 1, so values from block 1 must
      // stay invisible to it.
      if (!isBypassed)
        values = visible;
      // The bound keeps both targets inside the region: a branch from block 0 to blocks 1 and 2
      // needs at least three blocks.
      isBypassed = block + 2 < blocks && dice.roll(3) == 0;
      if (isBypassed && dice.roll(2))
        text += "\"x.fork\"()[" + label(block + 1) + ", " + label(block + 2) + "] : () -> ()\n";
      else if (isBypassed)
        text += "%" + std::to_string(valueCount++) + " = \"t.goto\"()[" + label(block + 1) + ", " +
                label(block + 2) + "] : () -> i32\n";
      else if (block + 1 < blocks)
        text += "\"x.jump\"()[" + label(block + 1) + "] : () -> ()\n";
    }
    text += "\"x.end\"() : () -> ()\n}) : () -> ()\n";
  }

  tests::Dice dice;
  // Both counters run through the whole program and are never reset, so names stay unique across
  // regions.
  size_t valueCount = 0;
  size_t labelCount = 1;
};

class GreedyReferenceTest : public RewritingTest {
protected:
  /// Adds patterns that lead to the same final program in whatever order they are applied.
  void addPatterns() {
    addRenaming("x.old", "x.new");
    addPattern("x.through", [](Operation *op, PatternRewriter &rewriter) {
      TypeRange types = op->getResultTypes();
      rewriter.replaceOp(op, rewriter.createOrFold<CopyOp>(op->getLoc(), types, op->getOperands()));
      return success();
    });
    // Leaves a single "x.new" in place of the operation. The first one is just the source of the
    // clone, so it is erased after the copy is made.
    addPattern("x.clone", [](Operation *op, PatternRewriter &rewriter) {
      Operation *made = makeLike(op, "x.new", rewriter);
      rewriter.moveOpAfter(made, op);
      rewriter.replaceOp(op, rewriter.clone(*made));
      rewriter.eraseOp(made);
      return success();
    });
    addPattern("x.mark", [](Operation *op, PatternRewriter &rewriter) {
      return takeMark(op, getProducer(op), rewriter);
    });
    addPattern("x.look_up", [](Operation *op, PatternRewriter &rewriter) {
      Operation *producer = getProducer(op);
      // No pattern added here matches "x.new", so such a producer remains. Looking past one that
      // may still be rewritten would make the result depend on the order of the patterns.
      bool stays = producer && producer->getName().getStringRef() == "x.new";
      return takeMark(op, stays ? getProducer(producer) : nullptr, rewriter);
    });
    addPattern("x.shorten", shorten);
    addPattern("x.jump", [](Operation *op, PatternRewriter &rewriter) {
      Block *block = op->getBlock(), *next = op->getSuccessor(0);
      // Each branch to the block is a use. If another operation also leads there, the block can't
      // be merged into this one.
      if (std::distance(next->getUses().begin(), next->getUses().end()) != 1)
        return failure();
      // The jump must go first, or it would end up in the middle of the merged block.
      rewriter.eraseOp(op);
      rewriter.mergeBlocks(next, block);
      return success();
    });
    addPattern("x.split", [](Operation *op, PatternRewriter &rewriter) {
      Block *block = op->getBlock();
      // The pattern for "x.jump" merges the two blocks again. The program itself must always have one block.
      if (block->getParentOp()->getBlock()) {
        // The operation stays at the end of the first block and the rest moves to the second. So
        // a, x.split, b, x.end becomes a, x.split, x.jump and b, x.end, before "x.split" itself is
        // replaced by its operand.
        Block *rest = rewriter.splitBlock(block, op->getNextNode());
        rewriter.setInsertionPointToEnd(block);
        rewriter.create(op->getLoc(), "x.jump", {}, {}, {}, {rest});
      }
      rewriter.replaceOp(op, op->getOperands());
      return success();
    });
    addPattern("x.wrap", [](Operation *op, PatternRewriter &rewriter) {
      // Prepares two operations with a body, but creates only the second one.
      for (bool isUsed : {false, true}) {
        OperationState state(op->getLoc(), "x.holder");
        rewriter.createBlock(state.addRegion());
        Operation *use = rewriter.create(op->getLoc(), "x.use", op->getOperands());
        rewriter.create(op->getLoc(), "x.end", {});
        // Changes nothing, but reports a modification inside a body whose holder has not been
        // created yet.
        rewriter.modifyOpInPlace(use, [] {});
        // Creating the block moved the insertion point into the body. Without this line, the
        // holder would not be placed beside the replaced operation.
        rewriter.setInsertionPoint(op);
        if (isUsed)
          rewriter.create(state);
      }
      rewriter.replaceOp(op, op->getOperands());
      return success();
    });
    addPattern("x.copy_body", [](Operation *op, PatternRewriter &rewriter) {
      OperationState state(op->getLoc(), "x.holder");
      rewriter.cloneRegionBefore(op->getRegion(0), *state.addRegion(), nullptr);
      rewriter.create(state);
      // With several blocks, later ones may use values from the first, so it is erased separately
      // only if it is alone.
      if (op->getRegion(0).hasOneBlock())
        rewriter.eraseBlock(&op->getRegion(0).front());
      rewriter.eraseOp(op);
      return success();
    });
    for (const char *name : {"x.take_body", "x.drop_body"})
      addPattern(name, [](Operation *op, PatternRewriter &rewriter) {
        OperationState state(op->getLoc(), "x.holder");
        // Moves the blocks out of the "x.body" that follows. For "x.drop_body", no holder is
        // created and the blocks are discarded along with the state.
        rewriter.inlineRegionBefore(op->getNextNode()->getRegion(0), *state.addRegion(), nullptr);
        if (op->getName().stripDialect() == "take_body")
          rewriter.create(state);
        rewriter.eraseOp(op);
        return success();
      });
    addPattern("x.inline", [](Operation *op, PatternRewriter &rewriter) {
      // A region with several blocks has to wait until the pattern for "x.jump" has merged them.
      // If a fork remains, the region isn't inlined.
      if (op->getRegion(0).size() != 1)
        return failure();
      Block &block = op->getRegion(0).front();
      // The final "x.end" would otherwise land in the middle of the surrounding block.
      rewriter.eraseOp(&block.back());
      rewriter.inlineBlockBefore(&block, op);
      rewriter.eraseOp(op);
      return success();
    });
  }

  /// Calls `test` for random programs until a check fails.
  template <class Test>
  void forEachProgram(Test test) {
    addPatterns();
    FrozenRewritePatternSet frozen = takePatterns();
    // A failed ASSERT only leaves the test's lambda, so the loop itself has to look for failures.
    for (uint64_t seed = 0; seed < 2000 && !HasFailure(); ++seed) {
      std::string text = RandomProgram(seed).text;
      SCOPED_TRACE("program " + std::to_string(seed) + ":\n" + text);
      test(seed, text, frozen);
    }
  }

  /// Prints the program with a separate constant for each use, because the two drivers may place and merge
  /// constants differently.
  std::string printNormalized() {
    auto isConstant = [](Operation *op) { return op && op->getName().getStringRef() == "t.constant"; };
    // Collected before any are cloned, so that the originals are erased below and the clones are
    // kept. Constants without uses disappear this way, too.
    std::vector<Operation *> constants;
    module->walk([&](Operation *op) {
      if (isConstant(op))
        constants.push_back(op);
    });
    OpBuilder builder(&context);
    module->walk([&](Operation *op) {
      for (OpOperand &operand : op->getOpOperands())
        if (Operation *constant = operand.get().getDefiningOp(); isConstant(constant)) {
          // Each operand gets its own clone before its user. An operation that uses one constant
          // twice ends up with two.
          builder.setInsertionPoint(op);
          operand.set(builder.clone(*constant)->getResult(0));
        }
    });
    for (Operation *constant : constants)
      constant->erase();
    return print(module.get());
  }
};

TEST_F(GreedyReferenceTest, ReachesTheSameProgramInOneRun) {
  forEachProgram([&](uint64_t, const std::string &text, const FrozenRewritePatternSet &frozen) {
    parse(text);
    ReferenceDriver(module.get(), frozen).run();
    ASSERT_TRUE(succeeded(verify(module.get())));
    std::string expected = printNormalized();
    for (bool isTopDown : {false, true}) {
      // The drivers and printNormalized change the module, so each run starts from freshly parsed
      // text. The listener is created afterwards, to know the operations of the new module.
      parse(text);
      KnownOperations listener(module.get());
      GreedyRewriteConfig config;
      config.useTopDownTraversal = isTopDown;
      config.listener = &listener;
      ASSERT_TRUE(succeeded(applyPatternsGreedily(body(), frozen, config)));
      ASSERT_TRUE(succeeded(verify(module.get())));
      // Starts as true, so the check below passes only if the driver reports that nothing changed.
      // This shows that the first run went as far as possible.
      bool hasChanged = true;
      EXPECT_TRUE(succeeded(applyPatternsGreedily(body(), frozen, config, &hasChanged)));
      EXPECT_FALSE(hasChanged) << "the second run changes something";
      EXPECT_EQ(printNormalized(), expected);
    }
  });
}

TEST_F(GreedyReferenceTest, OtherDriversLeaveValidPrograms) {
  forEachProgram([&](uint64_t seed, const std::string &text, const FrozenRewritePatternSet &frozen) {
    parse(text);
    KnownOperations walkListener(module.get());
    // Only validity is checked in this test, since these drivers need not reach the reference
    // driver's final program.
    walkAndApplyPatterns(module.get(), frozen, &walkListener);
    ASSERT_TRUE(succeeded(verify(module.get())));

    parse(text);
    // Seeded with the program's number, so a failing program gets the same list and strictness
    // again.
    tests::Dice dice(seed);
    std::vector<Operation *> listed;
    body().walk([&](Operation *op) {
      if (dice.roll(3) == 0)
        listed.push_back(op);
    });
    KnownOperations listener(module.get());
    GreedyRewriteConfig config;
    config.listener = &listener;
    config.strictness = dice.choose<GreedyRewriteStrictness>({GreedyRewriteStrictness::AnyOp,
                                                              GreedyRewriteStrictness::ExistingAndNewOps,
                                                              GreedyRewriteStrictness::ExistingOps});
    ASSERT_TRUE(succeeded(applyOpPatternsGreedily(listed, frozen, config)));
    ASSERT_TRUE(succeeded(verify(module.get())));
  });
}

}  // namespace
