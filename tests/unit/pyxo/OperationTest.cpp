/*
 * Checks how operations, blocks and regions own each other and how values keep track of their uses
 * while code clones, moves, erases and walks them. Some tests parse a short program and look up
 * its operations with `find`; others fill an empty module with a builder. The tests with random
 * steps make each change in a plain vector as well and compare the two after every round; their
 * fixed seed makes failures repeatable. Death tests check that a misuse, such as a second owner,
 * ends the process with a message.
 */
#include "pyxo/ir/Operation.h"

#include <random>

#include "SmallDialect.h"
#include "TimeLimit.h"
#include "dosk/Stream.h"
#include "pyxo/ir/IRMapping.h"
#include "pyxo/rewrite/PatternRewriter.h"
#include "pyxo/text/Parser.h"

using namespace pyxo;

namespace {

class OperationTest : public SmallDialectTest<> {
protected:
  OperationTest() { context.allowUnregisteredDialects(); }

  OwnedOperation parse(const char *text) { return parseSourceText(&context, "test", text); }
  // Returns the last match in the order of the walk, as the walk goes on after a match, and null
  // if there is none. So a name should occur only once below `root`.
  static Operation *find(Operation *root, dosk::StringRef name) {
    Operation *found = nullptr;
    root->walk([&](Operation *op) { found = op->getName().getStringRef() == name ? op : found; });
    return found;
  }
  static std::string print(Operation *op) {
    std::string text;
    dosk::raw_string_ostream stream(text);
    op->print(stream);
    return text;
  }
};

// The program has the cases that are hard to clone: a use before its definition, an operation that
// uses its own result, successors in both directions and a value from outside.
TEST_F(OperationTest, ClonesReferToClonedValuesAndBlocks) {
  OwnedOperation module = parse(R"(
%outside = "x.outside"() : () -> i32
"x.holder"(%outside) ({
^0(%argument: i32):
  "x.user"(%argument, %later, %outside) [^1, ^0] {a = 1} : (i32, i32, i32) -> ()
^1:
  %later = "x.later"(%later) : (i32) -> i32
}) : (i32) -> ()
)");
  ASSERT_TRUE(module);
  Operation *original = find(module.get(), "x.holder");
  Operation *copy = original->clone();
  // Gives the copy an owner, so it is destroyed together with the module.
  original->getBlock()->push_back(copy);
  EXPECT_EQ(print(copy), print(original));
  original->erase();  // The copy must not refer to the original.
  Operation *user = find(copy, "x.user");
  Operation *later = find(copy, "x.later");
  // The argument, the later result and the successor must be those of the copy. Only `%outside`,
  // which is defined outside of the cloned operation, stays shared.
  EXPECT_EQ(user->getOperand(0), copy->getRegion(0).getArgument(0));
  EXPECT_EQ(user->getOperand(1), later->getResult(0));
  EXPECT_EQ(user->getOperand(2), find(module.get(), "x.outside")->getResult(0));
  EXPECT_EQ(user->getSuccessor(0), later->getBlock());

  IRMapping mapping;
  // The operand of `later` is its own result, so the clone must use the new result, not the old
  // one.
  OwnedOperation alone(later->cloneWithoutRegions(mapping));
  EXPECT_EQ(alone->getOperand(0), alone->getResult(0));

  // If the mapping already contains an earlier copy, the new copy still uses its own values.
  OwnedOperation first(copy->clone(mapping)), second(copy->clone(mapping));
  EXPECT_EQ(find(second.get(), "x.user")->getOperand(1), find(second.get(), "x.later")->getResult(0));

  // A region can be cloned into itself.
  OpBuilder(&context).cloneRegionBefore(copy->getRegion(0), copy->getRegion(0), later->getBlock());
  // The two original blocks and their two copies.
  EXPECT_EQ(copy->getRegion(0).size(), 4u);
  EXPECT_EQ(user->getSuccessor(0), later->getBlock());
}

TEST_F(OperationTest, MissingRegionsAreEmptyAndRefuseBlocks) {
  OwnedOperation module = parse(R"("x.y"() : () -> ())");
  // The text gives `x.y` no region, yet region 0 can be asked for and looks empty.
  Region &missing = find(module.get(), "x.y")->getRegion(0);
  EXPECT_TRUE(missing.empty());
  EXPECT_DEATH(missing.emplaceBlock(), "the operation has no such region");
}

/// An operation or block with an owner can't be inserted again: two owners would free the same memory, or a
/// loop would never end. Release builds check this, too.
TEST_F(OperationTest, OwnedOperationsAndBlocksGetNoSecondOwner) {
  OwnedOperation module = parse(R"(%0:2 = "x.y"() ({ ^0: }) : () -> (i32, i32))");
  Operation *op = find(module.get(), "x.y");
  Region &region = op->getRegion(0);
  // `op` is in the module's block already. Each of these statements runs in a child process, so
  // `op` is unchanged for the next check.
  EXPECT_DEATH(region.front().push_back(op), "an operation into a block that is in a block already");
  EXPECT_DEATH(op->moveBefore(&region.front(), nullptr), "an operation into a region of its own");
  EXPECT_DEATH(region.push_back(op->getBlock()), "a block into a region that is in a region already");
  EXPECT_DEATH(op->destroy(), "destroying an operation that is in a block");
  // `op` has two results, but the list of new values is empty.
  EXPECT_DEATH(op->replaceAllUsesWith(ValueRange()), "by another number of values");
  // The module's block has no arguments, so there is no argument 0 to erase, and 0 is the only
  // index where one can be inserted.
  EXPECT_DEATH(op->getBlock()->eraseArgument(0), "an argument that the block doesn't have");
  EXPECT_DEATH(op->getBlock()->insertArgument(1, i32, location), "behind the end of a block's arguments");
}

/// An operation that contained itself would be lost to its module, and a walk through it would never end.
TEST_F(OperationTest, NothingGoesIntoItself) {
  OwnedOperation module = parse(R"(
"x.outer"() ({
  "x.middle"() ({
    "x.inner"() ({ ^0: }) : () -> ()
  }) : () -> ()
}) : () -> ()
)");
  Operation *outer = find(module.get(), "x.outer");
  Region &outerRegion = outer->getRegion(0);
  // Lies two levels below `x.outer`, so a check that only looked at the direct parent would miss
  // the cycle.
  Region &innerRegion = find(module.get(), "x.inner")->getRegion(0);
  Block *top = outer->getBlock();
  const char *message = "an operation into a region of its own";
  // Each way to move something has to notice the cycle: a single operation, a range, a block, all
  // blocks and a whole body.
  EXPECT_DEATH(outer->moveBefore(&innerRegion.front(), nullptr), message);
  EXPECT_DEATH(innerRegion.front().splice(nullptr, *top, outer, nullptr), message);
  EXPECT_DEATH(outerRegion.front().moveBefore(&innerRegion, nullptr), message);
  EXPECT_DEATH(innerRegion.takeBlocks(outerRegion), message);
  EXPECT_DEATH(innerRegion.takeBody(outerRegion), message);
  // `remove` comes first, because an operation that is still in a block would be refused for that
  // reason, with another message.
  EXPECT_DEATH(
      {
        outer->remove();
        builder.setInsertionPointToEnd(&innerRegion.front());
        builder.insert(outer);
      },
      message);
}

TEST_F(OperationTest, PlacesAreThoseOfTheOwnBlockOrRegion) {
  OwnedOperation module = parse(R"(
"x.a"() ({
  "x.b"() : () -> ()
^1:
  "x.c"() : () -> ()
}, { ^0: }) : () -> ()
)");
  // `b` and `c` are in different blocks of the first region; the second region has only an empty
  // block. So each call below names a place or a member that belongs elsewhere.
  Operation *a = find(module.get(), "x.a"), *b = find(module.get(), "x.b"), *c = find(module.get(), "x.c");
  Region &first = a->getRegion(0), &second = a->getRegion(1);
  const char *message = "the operation is not in this block, or the block not in this region";
  EXPECT_DEATH(b->moveBefore(b->getBlock(), c), message);
  EXPECT_DEATH(b->getBlock()->remove(c), message);
  EXPECT_DEATH(b->getBlock()->splice(c, *a->getBlock(), a, nullptr), message);
  EXPECT_DEATH(builder.createBlock(&second, c->getBlock()), message);
  EXPECT_DEATH(second.takeBlocks(first, c->getBlock()), message);
  EXPECT_DEATH(second.remove(c->getBlock()), message);

  // Nothing moves if the new position is inside the moved range.
  first.takeBlocks(first, c->getBlock());
  // All blocks were to go in front of the second one, which is among them, so their order stays.
  EXPECT_EQ(first.size(), 2u);
  EXPECT_EQ(&first.back(), c->getBlock());
  // This does move something: `c` goes to the end of the first block, behind `b`.
  first.front().splice(nullptr, first.back(), c, nullptr);
  // Takes the range from `b` to the end and puts it in front of `c`, which is in that range. The
  // order stays `b`, `c`.
  first.front().splice(c, first.front(), b, nullptr);
  EXPECT_EQ(&first.front().front(), b);
  EXPECT_EQ(&first.front().back(), c);
}

TEST_F(OperationTest, DetachedOperationsAreInNoRegion) {
  OwnedOperation module = parse(R"("x.holder"() ({ %0 = "x.value"() : () -> i32 }) : () -> ())");
  ASSERT_TRUE(module);
  Operation *value = find(module.get(), "x.value");
  Region &region = *value->getParentRegion();
  // A region counts as its own ancestor.
  EXPECT_TRUE(region.isAncestor(value->getResult(0).getParentRegion()));
  value->remove();
  // The removed operation is in no block, so its result has no parent region.
  EXPECT_FALSE(region.isAncestor(value->getResult(0).getParentRegion()));
  // After `remove` no block owns the operation, so the test has to destroy it.
  value->destroy();
}

TEST_F(OperationTest, NullStandsForNoAttributes) {
  OwnedOperation op(Operation::create(location, OperationName("x.plain", &context), {}, {}, nullptr));
  EXPECT_TRUE(op->getAttrs().empty());
}

/// If operands are replaced by more or fewer values, the operands after them move. The use lists of all
/// values must stay correct.
TEST_F(OperationTest, AnyNumberOfOperandsCanBeReplaced) {
  OwnedOperation module = parse(
      "%v:9 = \"x.values\"() : () -> (i32, i32, i32, i32, i32, i32, i32, i32, i32)\n"
      "\"x.user\"(%v#0, %v#1) : (i32, i32) -> ()");
  Operation *values = find(module.get(), "x.values");
  Operation *user = find(module.get(), "x.user");
  std::vector<Value> expected(user->getOperands().begin(), user->getOperands().end());
  std::mt19937 random(1);
  for (int round = 0; round < 1000; ++round) {
    // `start` may be just behind the last operand and `length` may be 0, so the rounds include
    // appending, plain insertion and plain removal.
    unsigned start = static_cast<unsigned>(random() % (expected.size() + 1));
    unsigned length = static_cast<unsigned>(random() % (expected.size() - start + 1));
    // In about half of the rounds, the new values are the operation's own operands.
    std::vector<Value> fresh(random() % 4, values->getResult(random() % 9));
    // Inserting its own operands can double the list. With more than 20 operands none are taken,
    // so such a round can't make the list longer.
    unsigned ownCount = expected.size() > 20 ? 0 : static_cast<unsigned>(random() % (expected.size() + 1));
    bool isOwn = random() % 2 == 0;
    ValueRange range = isOwn ? ValueRange(user->getOperands().take_front(ownCount)) : ValueRange(fresh);
    // Copied before the change, because the range may refer to the very operands that
    // `setOperands` replaces.
    std::vector<Value> inserted(range.begin(), range.end());
    user->setOperands(start, length, range);
    expected.erase(expected.begin() + start, expected.begin() + start + length);
    expected.insert(expected.begin() + start, inserted.begin(), inserted.end());

    ASSERT_EQ(std::vector<Value>(user->getOperands().begin(), user->getOperands().end()), expected);
    // Counts from the side of the values: a use that was lost or left behind makes the sum differ
    // from the number of operands.
    size_t uses = 0;
    for (OpResult value : values->getResults())
      for (OpOperand &use : value.getUses()) {
        ASSERT_EQ(use.get(), value);
        ASSERT_EQ(user->getOperand(use.getOperandNumber()), value);
        ++uses;
      }
    ASSERT_EQ(uses, expected.size());
  }
}

TEST_F(OperationTest, LoopsOverUsesMayChangeTheUses) {
  OwnedOperation module = parse(R"(
%a, %b = "x.values"() : () -> (i32, i32)
"x.user"(%a, %a) : (i32, i32) -> ()
"x.user"(%a) : (i32) -> ()
"x.user"(%b) : (i32) -> ()
)");
  Operation *values = find(module.get(), "x.values");
  Value a = values->getResult(0), b = values->getResult(1);
  // Erasing the user also removes the use at which the loop stands.
  for (Operation *user : b.getUsers())
    user->erase();
  EXPECT_TRUE(b.use_empty());
  // `set` moves the use to the list of `b`, so the loop must not look for its next step in the use
  // that it has just changed.
  for (OpOperand &use : a.getUses())
    use.set(b);
  EXPECT_TRUE(a.use_empty());
  // Two uses from the first user of `a` and one from the second.
  EXPECT_EQ(std::distance(b.getUses().begin(), b.getUses().end()), 3);

  // The loop doesn't visit uses that are added during the loop. So it ends.
  for (OpOperand &use : b.getUses()) {
    OpBuilder(use.getOwner()).clone(*use.getOwner());
    use.set(b);
  }
  // The operation with two uses is cloned once for each of them, which adds 4, and the one with a
  // single use adds 1: 3 + 4 + 1 = 8.
  EXPECT_EQ(std::distance(b.getUses().begin(), b.getUses().end()), 8);
  // Starts again at the first use each time, because erasing one user can remove several uses.
  while (!b.use_empty())
    (*b.getUsers().begin())->erase();
}

TEST_F(OperationTest, ChangedOperandGroupsUpdateTheirSizes) {
  OwnedOperation module = parse(
      "%v = \"x.value\"() : () -> i32\n"
      "\"x.user\"(%v, %v, %v, %v) {sizes = dense_array<i32, [1, 2, 1, 0]>, "
      "inner = dense_array<i32, [1, 1]>} : (i32, i32, i32, i32) -> ()");
  Operation *user = find(module.get(), "x.user");
  Value value = user->getOperand(0);
  auto getSizes = [&](dosk::StringRef name) {
    dosk::ArrayRef<int32_t> sizes = user->getAttrOfType<DenseI32ArrayAttr>(name).asArrayRef();
    return std::vector<int32_t>(sizes.begin(), sizes.end());
  };
  // Reads the attribute anew for each change. The previous change has replaced it, and groups
  // split by the old sizes would begin at the wrong operands.
  auto getGroups = [&] {
    return MutableOperandRange(user).split(builder.getNamedAttr("sizes", user->getAttr("sizes")));
  };
  using Sizes = std::vector<int32_t>;

  // Group 1 holds the operands 1 and 2; the new one makes it three and moves the later groups by
  // one.
  MutableOperandRange(getGroups()[1]).append(value);
  EXPECT_EQ(getSizes("sizes"), (Sizes{1, 3, 1, 0}));
  // Group 3 is empty and lies at the very end, but still has a place where operands can go.
  MutableOperandRange(getGroups()[3]).assign({value, value});
  EXPECT_EQ(getSizes("sizes"), (Sizes{1, 3, 1, 2}));
  MutableOperandRange(getGroups()[0]).clear();
  EXPECT_EQ(getSizes("sizes"), (Sizes{0, 3, 1, 2}));
  // A change in a group inside a group updates the sizes of both.
  MutableOperandRange(getGroups()[3].split(builder.getNamedAttr("inner", user->getAttr("inner")))[1])
      .erase(0);
  // Group 3 had two operands, which `inner` splits into 1 and 1. Erasing the second one leaves 1
  // in the outer group and 0 in the inner.
  EXPECT_EQ(getSizes("sizes"), (Sizes{0, 3, 1, 1}));
  EXPECT_EQ(getSizes("inner"), (Sizes{1, 0}));
  // The sum of the sizes: 0 + 3 + 1 + 1.
  EXPECT_EQ(user->getNumOperands(), 5u);
}

TEST_F(OperationTest, IsBeforeInBlockIsCorrectAfterEveryMove) {
  OwnedOperation module = parse("");
  Block &block = module->getRegion(0).front();
  std::vector<Operation *> order;
  std::mt19937 random(1);
  for (int round = 0; round < 2000; ++round) {
    // A place equal to the size stands for the end of the block, which the block's methods take as
    // null.
    size_t place = random() % (order.size() + 1);
    Operation *before = place == order.size() ? nullptr : order[place];
    // The first 30 rounds insert operations. Nothing is erased, so all later rounds move one.
    if (order.size() < 30) {
      OpBuilder inserter(&context);
      inserter.setInsertionPoint(&block, before);
      order.insert(order.begin() + place, inserter.create(location, "x.op", {}));
    } else {
      size_t moved = random() % order.size();
      Operation *op = order[moved];
      op->moveBefore(&block, before);
      order.erase(order.begin() + moved);
      // If `before` is `op` itself, the vector no longer contains it. The search for null then
      // finds nothing, and `op` goes to the end for now.
      order.insert(std::find(order.begin(), order.end(), before == op ? nullptr : before), op);
      // Moving an operation in front of itself changes nothing, so it returns to its old index.
      if (before == op) {
        order.pop_back();
        order.insert(order.begin() + moved, op);
      }
    }
    size_t first = random() % order.size(), second = random() % order.size();
    // Both may be the same operation, which is not before itself.
    ASSERT_EQ(order[first]->isBeforeInBlock(order[second]), first < second);
  }
}

/// Moves random ranges of operations to random places. Each operation must report the right block and the
/// right order.
TEST_F(OperationTest, OperationsMoveBetweenBlocksInAnyNumber) {
  OwnedOperation module = parse("");
  Region &region = module->getRegion(0);
  // All operations start in the first block; the other two are empty.
  std::vector<Block *> blocks = {&region.front(), &region.emplaceBlock(), &region.emplaceBlock()};
  std::vector<std::vector<Operation *>> orders(blocks.size());
  OpBuilder builder(&context);
  builder.setInsertionPointToEnd(blocks[0]);
  for (int i = 0; i < 200; ++i)
    orders[0].push_back(builder.create(builder.getUnknownLoc(), "x.op", {}));

  std::mt19937 random(1);
  for (int round = 0; round < 2000; ++round) {
    // Both may be the same block, which makes the move one within a block.
    size_t from = random() % blocks.size(), to = random() % blocks.size();
    std::vector<Operation *> &source = orders[from], &destination = orders[to];
    // Half of the moves include all operations up to the end of the block.
    size_t first = random() % (source.size() + 1), length = source.size() - first;
    if (random() % 2)
      length = random() % (length + 1);
    if (length == 0)
      continue;
    std::vector<Operation *> moved(source.begin() + first, source.begin() + first + length);
    // The operation behind the range, or null at the end of the block. It has to be read before
    // the range leaves the vector.
    Operation *end = first + length == source.size() ? nullptr : source[first + length];
    source.erase(source.begin() + first, source.begin() + first + length);
    // Chosen after the range has left the vector, so within one block the place is never inside
    // the moved range.
    size_t place = random() % (destination.size() + 1);
    Operation *before = place == destination.size() ? nullptr : destination[place];
    destination.insert(destination.begin() + place, moved.begin(), moved.end());
    blocks[to]->splice(before, *blocks[from], moved.front(), end);

    for (size_t i = 0; i < blocks.size(); ++i) {
      auto expected = orders[i].begin();
      for (Operation &op : *blocks[i]) {
        ASSERT_EQ(&op, *expected++);
        ASSERT_EQ(op.getBlock(), blocks[i]);
        // Comparing neighbours is enough, as the order of all others follows from theirs.
        ASSERT_TRUE(!op.getPrevNode() || op.getPrevNode()->isBeforeInBlock(&op));
      }
      ASSERT_EQ(expected, orders[i].end());
    }
    // Erases the empty block. The operations that moved out of it must stay valid.
    if (orders[from].empty()) {
      blocks[from]->erase();
      // Adds a new block in its place, so the moves always have three blocks to choose from.
      blocks[from] = &region.emplaceBlock();
    }
  }
}

/// A vector moves its states when it grows. The state itself stores an `int`; a `std::string` is on the heap.
TEST_F(OperationTest, StatesKeepTheirPropertiesWhenTheyMove) {
  // No memory is reserved, so the vector has to move its elements several times on the way to ten.
  std::vector<OperationState> states;
  for (int i = 0; i < 10; ++i) {
    OperationState state(location, "x.op");
    if (i % 2)
      state.getOrAddProperties<int>() = i;
    else
      state.getOrAddProperties<std::string>() = std::to_string(i);
    states.push_back(std::move(state));
  }
  // Even states hold a string and odd ones a number, so each round checks one of both kinds.
  for (int i = 0; i < 10; i += 2) {
    EXPECT_EQ(states[i].getOrAddProperties<std::string>(), std::to_string(i));
    EXPECT_EQ(states[i + 1].getOrAddProperties<int>(), i + 1);
  }
}

TEST_F(OperationTest, LongBlocksTakeLinearTime) {
  constexpr int count = 200000;
  OwnedOperation module = parse("");
  Block *block = &module->getRegion(0).front();
  OpBuilder builder(&context);
  Location location = builder.getUnknownLoc();
  // If any step visited the whole block each time, this would take minutes.
  TimeLimit limit;

  // Inserts each operation directly behind the first one, and then asks for their order.
  builder.setInsertionPointToEnd(block);
  Operation *first = builder.create(location, "x.op", {});
  for (int i = 1; i < count; ++i) {
    // Always uses the same place, so an order that is kept as numbers with gaps would soon run out
    // of room there.
    builder.setInsertionPointAfter(first);
    ASSERT_TRUE(first->isBeforeInBlock(builder.create(location, "x.op", {})));
  }
  // Splits the block behind its first operation, then the rest in the same way, as the lowering of loops
  // does.
  PatternRewriter rewriter(&context);
  std::vector<Block *> blocks = {block};
  // The first and the last operation are the same when the last block is down to one operation.
  while (&blocks.back()->front() != &blocks.back()->back()) {
    blocks.push_back(rewriter.splitBlock(blocks.back(), blocks.back()->front().getNextNode()));
    // Asks for the order after every split, so this question has to be cheap in the new block,
    // too.
    ASSERT_TRUE(blocks.back()->empty() || !blocks.back()->back().isBeforeInBlock(&blocks.back()->front()));
  }
  // Each split left one operation behind, so there are as many blocks as operations.
  ASSERT_EQ(blocks.size(), size_t(count));
  // Joins the blocks again, starting at the end, so that the moved part grows.
  for (size_t i = blocks.size() - 1; i > 0; --i)
    blocks[i - 1]->splice(nullptr, *blocks[i], &blocks[i]->front(), nullptr);
  EXPECT_EQ(block->size(), size_t(count));
  EXPECT_EQ(&block->front(), first);
  EXPECT_EQ(block->back().getBlock(), block);
}

TEST_F(OperationTest, ARegionCanTakeTheBodyOfANestedRegion) {
  OwnedOperation module = parse(R"(
"x.outer"() ({
  %0 = "x.gone"() : () -> i32
  "x.inner"() ({
    "x.kept"(%0) : (i32) -> ()
  }, {
    "x.gone_too"() : () -> ()
  }) : () -> ()
}) : () -> ()
)");
  ASSERT_TRUE(module);
  Region &outer = find(module.get(), "x.outer")->getRegion(0);
  // The new body is inside the old one. It has to be taken out before the old body is destroyed.
  outer.takeBody(find(module.get(), "x.inner")->getRegion(0));
  ASSERT_TRUE(outer.hasOneBlock());
  EXPECT_EQ(outer.front().size(), 1u);
  EXPECT_EQ(outer.front().front().getName().getStringRef(), "x.kept");
  // `x.gone` was destroyed with the old body, so the operand that used its result is null.
  EXPECT_FALSE(outer.front().front().getOperand(0));
  EXPECT_EQ(outer.front().getParent(), &outer);
  // Taking its own body must not destroy it.
  outer.takeBody(outer);
  EXPECT_TRUE(outer.hasOneBlock());
}

TEST_F(OperationTest, EndIteratorsStayBehindAppendedOperations) {
  OwnedOperation module = parse("");
  Block &block = module->getRegion(0).front();
  // Taken while the block is still empty, and used below after operations have been added.
  Block::iterator end = block.end();
  OpBuilder builder(&context);
  builder.setInsertionPointToEnd(&block);
  for (int i = 0; i < 2; ++i) {
    Operation *op = builder.create(builder.getUnknownLoc(), "x.op", {});
    // The step back from the old iterator leads to the newest operation.
    EXPECT_EQ(&*std::prev(end), op);
  }
}

TEST_F(OperationTest, WalksFollowTheirOrderAndMayErase) {
  OwnedOperation module =
      parse(R"("x.a"() ({ "x.b"() : () -> () "x.c"() ({ "x.d"() : () -> () }) : () -> () }) : () -> ())");
  // Collects the last letter of each visited name; the module contributes the `e`. The order is a
  // template argument of `walk`, so it is passed in as a type from which the lambda can deduce it.
  // An empty `stop` matches no operation.
  auto record = [&]<WalkOrder order>(std::integral_constant<WalkOrder, order>, dosk::StringRef stop,
                                     WalkResult answer) {
    std::string names;
    module->walk<order>([&](Operation *op) {
      names += op->getName().stripDialect().back();
      return op->getName().getStringRef() == stop ? answer : WalkResult::Advance;
    });
    return names;
  };
  std::integral_constant<WalkOrder, WalkOrder::PreOrder> pre;
  std::integral_constant<WalkOrder, WalkOrder::PostOrder> post;
  EXPECT_EQ(record(post, "", WalkResult::Advance), "bdcae");
  EXPECT_EQ(record(pre, "", WalkResult::Advance), "eabcd");
  // The inside of `x.c` is left out, so `d` is missing.
  EXPECT_EQ(record(pre, "x.c", WalkResult::Skip), "eabc");
  // The walk ends at once: the operations around `x.d` are not visited any more.
  EXPECT_EQ(record(post, "x.d", WalkResult::Interrupt), "bd");

  // Erases each operation during its own visit. The module is left out, because `module` owns it.
  module->walk([&](Operation *op) {
    if (op != module.get())
      op->erase();
  });
  EXPECT_TRUE(module->getRegion(0).front().empty());
}

}  // namespace
