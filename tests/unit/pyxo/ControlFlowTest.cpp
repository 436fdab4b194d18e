/*
 * Builds tiny programs from five operations with just enough code to satisfy the branch, region
 * and loop interfaces, then compares the verifier's messages with expected text. The loop tests
 * share `makeLoop`, which appends a source of values and a loop to the block `top`, so a test only
 * chooses how many values enter, leave and repeat. The last tests query the interfaces directly:
 * which successors and predecessors a region has, and which values count as outside a loop.
 */
#include "SmallDialect.h"
#include "pyxo/interfaces/BranchOpInterface.h"
#include "pyxo/interfaces/LoopLikeOpInterface.h"
#include "pyxo/interfaces/RegionBranchOpInterface.h"
#include "pyxo/interfaces/RegionBranchTerminatorOpInterface.h"
#include "pyxo/interfaces/Traits.h"
#include "pyxo/ir/Traits.h"

using namespace pyxo;

namespace {

struct Sources : SmallOp<Sources> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.plain"; }
};

/// Produces the successor's first block argument itself, and forwards its operands to the other arguments.
struct Jump : SmallOp<Jump, BranchOpInterface::Trait, OpTrait::IsTerminator> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.jump"; }
  // The 1 counts the argument that the jump produces, so operand 0 lands on block argument 1. The
  // successor index is ignored because the tests give a jump just one successor.
  SuccessorOperands getSuccessorOperands(unsigned) const {
    return SuccessorOperands(1, MutableOperandRange(getOperation()));
  }
};

struct Yield
    : SmallOp<Yield, RegionBranchTerminatorOpInterface::Trait, OpTrait::ReturnLike, OpTrait::IsTerminator> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.yield"; }
};

/// Runs its region any number of times: passes the operands in, and returns the last yielded values as
/// results.
struct Loop : SmallOp<Loop, RegionBranchOpInterface::Trait, LoopLikeOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.loop"; }
  OperandRange getEntrySuccessorOperands(RegionSuccessor) const { return getOperation()->getOperands(); }
  // From the parent, the region is the only successor, so the results can only come from a yield.
  // From the region, the region comes before the parent. The expected lists and the choice of the
  // first reported mismatch depend on this order.
  void getSuccessorRegions(RegionBranchPoint point,
                           dosk::SmallVectorImpl<RegionSuccessor> &successors) const {
    successors.push_back(&getOperation()->getRegion(0));
    if (!point.isParent())
      successors.push_back(RegionSuccessor::parent());
  }
  // A region's inputs are the arguments of its first block, so a region without blocks must not
  // get here.
  ValueRange getSuccessorInputs(RegionSuccessor successor) const {
    return successor.isParent() ? ValueRange(getOperation()->getResults())
                                : ValueRange(successor.getRegion()->front().getArguments());
  }
  dosk::SmallVector<Region *> getLoopRegions() const { return {&getOperation()->getRegion(0)}; }
};

/// A loop that states its iteration arguments: the values that pass from one iteration to the next.
struct Carry : SmallOp<Carry, LoopLikeOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.carry"; }
  Region &getBody() const { return getOperation()->getRegion(0); }
  dosk::SmallVector<Region *> getLoopRegions() const { return {&getBody()}; }
  MutableOperandRange getInitsMutable() const { return MutableOperandRange(getOperation()); }
  // An empty body has no first block to ask, so it gives no arguments.
  dosk::ArrayRef<BlockArgument> getRegionIterArgs() const {
    return getBody().empty() ? dosk::ArrayRef<BlockArgument>() : getBody().front().getArguments();
  }
  // All operands of the terminator count as yielded values. This needs a first block that has a
  // terminator.
  std::optional<MutableOperandRange> getYieldedValuesMutable() const {
    return MutableOperandRange(getBody().front().getTerminator());
  }
  std::optional<ResultRange> getLoopResults() const { return getOperation()->getResults(); }
};

class ControlFlowTest : public SmallDialectTest<Sources, Jump, Yield, Loop, Carry> {
protected:
  /// Creates a loop with `inits` i32 operands. Its body has `arguments`, and yields `yielded` i32 values.
  template <class LoopT = Loop>
  Operation *makeLoop(unsigned inits, TypeRange arguments, unsigned yielded, TypeRange results) {
    // Creating the body's block moves the insertion point into the loop. The guard puts it back
    // for the caller.
    OpBuilder::InsertionGuard guard(builder);
    builder.setInsertionPointToEnd(&top);
    // There are three i32 values to take from, so `inits` and `yielded` can be at most 3.
    Operation *values = builder.create<Sources>(location, TypeRange(dosk::SmallVector<Type>(3, i32)));
    Operation *loop = builder.create<LoopT>(location, results, values->getResults().take_front(inits), 1);
    dosk::SmallVector<Location> locations(arguments.size(), location);
    builder.createBlock(&loop->getRegion(0), nullptr, arguments, locations);
    // The yield takes values from outside the loop, not the block arguments. So a case can change
    // the argument types without changing the yielded types.
    builder.create<Yield>(location, TypeRange(), values->getResults().take_front(yielded));
    return loop;
  }

  // Owns the operations that `makeLoop` creates. As a member of the derived class, it is destroyed
  // before the members of the base fixture.
  Block top;
};

TEST_F(ControlFlowTest, BranchOperandsMatchBlockArguments) {
  Region region;
  Block &from = region.emplaceBlock();
  Block &to = region.emplaceBlock();
  to.addArgument(f32, location);
  to.addArgument(i32, location);
  builder.setInsertionPointToEnd(&from);
  Operation *values = builder.create<Sources>(location, TypeRange{i32, f32});
  auto jump = [&](ValueRange operands) {
    return builder.create<Jump>(location, TypeRange(), operands, 0, BlockRange{&to});
  };

  // The i32 operand goes to argument 1, since the jump produces the f32 argument 0 itself. A
  // second operand doesn't exist, so index 1 maps to no argument.
  Operation *sound = jump(values->getResult(0));
  EXPECT_EQ(getComplaint(sound), "");
  EXPECT_EQ(cast<BranchOpInterface>(sound).getSuccessorBlockArgument(0), to.getArgument(1));
  EXPECT_EQ(cast<BranchOpInterface>(sound).getSuccessorBlockArgument(1), std::nullopt);
  sound->erase();
  // The count and the index in these messages include the produced argument: one produced and no
  // operands make 1 of 2, and the only operand is called #1.
  EXPECT_EQ(getComplaint(jump({})), "'t.jump' op successor #0 expected 2 operands, but had 1");
  EXPECT_EQ(getComplaint(jump(values->getResult(1))),
            "'t.jump' op successor #0 operand #1 must be i32, but got f32");
}

/// The arguments for `makeLoop`, and the verifier's error for that loop.
struct LoopCase {
  unsigned inits;
  dosk::SmallVector<Type> arguments;
  unsigned yielded;
  dosk::SmallVector<Type> results;
  const char *complaint;
};

TEST_F(ControlFlowTest, ValuesPassedBetweenRegionsMustMatch) {
  // Yielded values flow to both the region and the parent, and the edge to the region is reported
  // first. With two yielded values, one argument and one result, both edges mismatch, but the
  // message names region #0. With an f32 argument, the entry and the yield both pass i32, and the
  // message names the entry.
  const LoopCase cases[] = {
      {1, {i32}, 1, {i32}, ""},
      {0, {}, 0, {}, ""},
      {2, {i32}, 1, {i32}, "'t.loop' op branch from parent to region #0 expected 1 operands, but had 2"},
      {1, {i32}, 2, {i32}, "'t.loop' op branch from region #0 to region #0 expected 1 operands, but had 2"},
      {1, {i32}, 1, {}, "'t.loop' op branch from region #0 to parent expected 0 operands, but had 1"},
      {1, {f32}, 1, {i32}, "'t.loop' op branch from parent to region #0 operand #0 must be f32, but got i32"},
      {1, {i32}, 1, {f32}, "'t.loop' op branch from region #0 to parent operand #0 must be f32, but got i32"},
  };
  for (const LoopCase &test : cases)
    EXPECT_EQ(getComplaint(makeLoop(test.inits, test.arguments, test.yielded, test.results)), test.complaint);
}

TEST_F(ControlFlowTest, LoopsPassOnAsManyValuesAsTheyReceive) {
  // The number of inits is the reference for the other three counts. With two inits and one of
  // each other kind, the iteration arguments are the ones reported.
  const LoopCase cases[] = {
      {1, {i32}, 1, {i32}, ""},
      {1, {f32}, 1, {f32}, ""},
      {2, {i32}, 1, {i32}, "'t.carry' op expected as many iteration arguments as inits (2), but had 1"},
      {1, {i32}, 2, {i32}, "'t.carry' op expected as many yielded values as inits (1), but had 2"},
      {1, {i32}, 1, {}, "'t.carry' op expected as many loop results as inits (1), but had 0"},
  };
  for (const LoopCase &test : cases)
    EXPECT_EQ(getComplaint(makeLoop<Carry>(test.inits, test.arguments, test.yielded, test.results)),
              test.complaint);
}

/// The interface methods of these loops read the first block of the body. So the verifier must not call the
/// methods if the body has no blocks.
TEST_F(ControlFlowTest, LoopsMayHaveNoBlocks) {
  // The last argument asks for one region. No block is added to it, so the body stays empty.
  builder.setInsertionPointToEnd(&top);
  EXPECT_EQ(getComplaint(builder.create<Loop>(location, TypeRange(), ValueRange(), 1)), "");
  EXPECT_EQ(getComplaint(builder.create<Carry>(location, TypeRange(), ValueRange(), 1)), "");
}

TEST_F(ControlFlowTest, InterfaceDefaultsDeriveFromTheSuccessors) {
  Operation *op = makeLoop(1, i32, 1, i32);
  auto loop = cast<RegionBranchOpInterface>(op);
  Region *body = &op->getRegion(0);
  Operation *yield = body->front().getTerminator();

  // Three queries append to one list: the entry adds the body, the region adds the body and the
  // parent, and the yield adds the same two again.
  dosk::SmallVector<RegionSuccessor> successors;
  loop.getEntrySuccessorRegions({}, successors);
  loop.getSuccessorRegions(*body, successors);
  cast<RegionBranchTerminatorOpInterface>(yield).getSuccessorRegions({}, successors);
  EXPECT_EQ(successors, (dosk::SmallVector<RegionSuccessor>{body, body, RegionSuccessor::parent(), body,
                                                            RegionSuccessor::parent()}));

  dosk::SmallVector<RegionBranchPoint> points;
  loop.getPredecessors(body, points);
  EXPECT_EQ(points,
            (dosk::SmallVector<RegionBranchPoint>{RegionBranchPoint::parent(), RegionBranchPoint(yield)}));
  // Input 0 of the body gets one value from the entry and one from the yield. Indexes 1 and -1 are
  // outside the single input and must add nothing.
  dosk::SmallVector<Value> values;
  loop.getPredecessorValues(body, 0, values);
  loop.getPredecessorValues(body, 1, values);
  loop.getPredecessorValues(body, -1, values);
  EXPECT_EQ(values, (dosk::SmallVector<Value>{op->getOperand(0), yield->getOperand(0)}));

  // The loop has one region, so there is one entry, with default bounds.
  dosk::SmallVector<InvocationBounds> bounds;
  loop.getRegionInvocationBounds({}, bounds);
  EXPECT_EQ(bounds, dosk::SmallVector<InvocationBounds>{InvocationBounds()});
}

TEST_F(ControlFlowTest, TellsValuesInsideAndOutsideOfALoop) {
  Operation *outer = makeLoop(1, i32, 1, i32);
  auto loop = cast<LoopLikeOpInterface>(outer);
  Block &body = outer->getRegion(0).front();
  // The loop's own result counts as outside, like its operand, since only code after the loop can
  // use it.
  EXPECT_TRUE(loop.isDefinedOutsideOfLoop(outer->getOperand(0)));
  EXPECT_TRUE(loop.isDefinedOutsideOfLoop(outer->getResult(0)));
  EXPECT_FALSE(loop.isDefinedOutsideOfLoop(body.getArgument(0)));

  Operation *yield = body.getTerminator();
  // The moved operation must end up directly before the loop.
  loop.moveOutOfLoop(yield);
  EXPECT_EQ(yield->getNextNode(), outer);
}

}  // namespace
