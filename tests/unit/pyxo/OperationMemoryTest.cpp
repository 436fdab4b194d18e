/*
 * Checks that the parts of an operation find their owner and their own number, for small and very
 * large counts. `make` creates operations outside of any block, and the tests ask each part for
 * its place, also after the operands have outgrown their storage or after the arena in use at
 * creation has ended. Two further tests compute the layout of a huge operation without creating
 * it, and check the alignment of properties.
 */
#include "pyxo/ir/Operation.h"

#include <array>

#include "SmallDialect.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/OperationArena.h"
#include "pyxo/text/Parser.h"

// Operations, operands and results find each other by their offsets in memory. These tests check the offsets.

namespace pyxo {
namespace {

class OperationMemoryTest : public testing::Test {
protected:
  OwnedOperation make(unsigned results, dosk::ArrayRef<Value> operands,
                      dosk::ArrayRef<Block *> successors = {}, unsigned regions = 0) {
    std::vector<Type> types(results, IndexType::get(&context));
    return OwnedOperation(Operation::create(location, name, types, operands, DictionaryAttr::get(&context),
                                            {}, successors, regions));
  }
  // A failed ASSERT only leaves this helper; the calling test goes on.
  static void expectOperandsKnowTheirPlace(Operation *op) {
    for (unsigned i = 0; i < op->getNumOperands(); ++i) {
      ASSERT_EQ(op->getOpOperand(i).getOperandNumber(), i);
      ASSERT_EQ(op->getOpOperand(i).getOwner(), op);
    }
  }

  // Must be the first member: the location and the name are made from the context, and members are
  // destroyed in reverse order.
  PYXOContext context;
  Location location = UnknownLoc::get(&context);
  OperationName name{"a.b", &context};
};

TEST_F(OperationMemoryTest, AnyNumberOfResultsAndOperandsFindTheirOperation) {
  // Numbers around the largest index that a result or operand can store in itself, and much larger numbers.
  for (unsigned count : {1u, 32766u, 32767u, 32768u, 65535u, 100000u}) {
    OwnedOperation source = make(count, {});
    for (unsigned i = 0; i < count; ++i) {
      ASSERT_EQ(source->getResult(i).getResultNumber(), i);
      ASSERT_EQ(source->getResult(i).getOwner(), source.get());
    }
    std::vector<Value> values(source->getResults().begin(), source->getResults().end());
    // Declared after `source` and so destroyed before it, while the used results still exist.
    OwnedOperation user = make(0, values);
    expectOperandsKnowTheirPlace(user.get());
    EXPECT_EQ(source->getResult(count - 1).getUses().begin()->getOwner(), user.get());
  }
}

TEST_F(OperationMemoryTest, OperandsStayInOrderWhenTheyOutgrowTheirStorage) {
  OwnedOperation source = make(100, {});
  std::vector<Value> values(source->getResults().begin(), source->getResults().end());
  // The operation starts with room for 0, 1 or 5 operands and then grows to 100, one operand at a
  // time.
  for (size_t first : {0, 1, 5}) {
    // The regions belong to the same operation, and their numbers are checked below, after the
    // operands have moved.
    OwnedOperation user = make(0, dosk::ArrayRef<Value>(values).take_front(first), {}, /*regions=*/2);
    for (size_t i = first; i < values.size(); ++i)
      user->insertOperands(static_cast<unsigned>(i), values[i]);
    expectOperandsKnowTheirPlace(user.get());
    EXPECT_TRUE(user->getOperands() == values);
    // Removes the operands 1 to 98, so only the first and the last of the 100 remain.
    user->eraseOperands(1, 98);
    expectOperandsKnowTheirPlace(user.get());
    EXPECT_TRUE(user->getOperands() == std::vector<Value>({values.front(), values.back()}));
    EXPECT_EQ(user->getRegion(1).getRegionNumber(), 1u);
    // An erased operand must leave the use list of its value as well.
    EXPECT_TRUE(source->getResult(50).use_empty());
  }
}

TEST_F(OperationMemoryTest, AnyNumberOfSuccessorsAndRegionsIsKept) {
  Block block;
  // 255 is the largest number that fits into one byte, and 70000 doesn't fit into two. Each of the
  // two counts is large once while the other one is small.
  for (auto [successors, regions] :
       {std::array<unsigned, 2>{254, 254}, {255, 0}, {0, 255}, {3, 70000}, {70000, 3}}) {
    OwnedOperation op = make(1, {}, std::vector<Block *>(successors, &block), regions);
    ASSERT_EQ(op->getNumSuccessors(), successors);
    ASSERT_EQ(op->getNumRegions(), regions);
    for (unsigned i = 0; i < successors; ++i)
      ASSERT_EQ(op->getBlockOperands()[i].getOperandNumber(), i);
    for (unsigned i = 0; i < regions; ++i)
      ASSERT_EQ(op->getRegion(i).getRegionNumber(), i);
  }
}

TEST_F(OperationMemoryTest, OperationsOutliveTheArenaAndTheirNeighbours) {
  // Lives outside of the inner scope, so the last operation remains when the arena and the other
  // operations are gone.
  OwnedOperation last;
  {
    OperationArena arena;
    std::vector<OwnedOperation> others;
    for (unsigned i = 0; i < 10000; ++i) {
      // Some operations are too large for the shared memory of the arena.
      std::vector<Type> types(i % 1000 == 0 ? 5000 : 1, IndexType::get(&context));
      // Each operation uses the result of the one before it. The operand must be read first,
      // because the next line moves `last` away and leaves it null.
      Value operand = last ? last->getResult(0) : Value();
      others.push_back(std::move(last));
      last.reset(Operation::create(location, name, types, operand, DictionaryAttr::get(&context)));
    }
  }
  // The operand was a result of an operation that was destroyed with `others`, so it must be null
  // now instead of pointing to freed memory.
  EXPECT_FALSE(last->getOperand(0));
  EXPECT_EQ(last->getResult(0).getOwner(), last.get());
}

TEST_F(OperationMemoryTest, BlocksOutliveTheArenaWithTheirArguments) {
  std::unique_ptr<Block> block;
  {
    OperationArena arena;
    for (unsigned i = 0; i < 10000; ++i) {
      // Destroys the previous block, so memory is given back again and again while the arena is
      // active.
      block = std::make_unique<Block>();
      block->addArgument(IndexType::get(&context), location);
    }
  }
  // The block was created with the arena but changes its arguments after the arena's end.
  block->insertArgument(0, IndexType::get(&context), location);
  block->eraseArgument(1);
  EXPECT_EQ(block->getArgument(0).getOwner(), block.get());
}

/// A file of a few hundred megabytes can describe an operation that needs several gigabytes of memory. The
/// test only computes the layout of such an operation, and allocates no memory.
TEST_F(OperationMemoryTest, TheSizeOfAnOperationIsNeverTruncated) {
  // `size_t` keeps the products below from being cut to 32 bits: 4,294,967,295 pointers of 8 bytes
  // take about 34 GB.
  constexpr size_t count = UINT32_MAX;
  OperationLayout layout = OperationLayout::compute(count, count, count, count, 8);
  EXPECT_GT(layout.prefix, count * sizeof(void *));
  EXPECT_GT(layout.successors, count * sizeof(OpOperand));
  EXPECT_GT(layout.regions, layout.successors + count * sizeof(void *));
  // The regions are the last part, so the layout ends exactly behind them.
  EXPECT_EQ(layout.end, layout.regions + count * sizeof(Region));
}

/// An operation whose properties need an alignment of 16 bytes.
struct WideOp : SmallOp<WideOp> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.wide"; }
};
struct alignas(16) WideProperties {
  char bytes[16];
};
// Describes `WideOp` but states another size for its properties. It states no alignment, so the
// test shows that the operation's storage is aligned well enough without that.
struct WideModel : ClassOperationModel {
  explicit WideModel(Dialect *dialect)
      : ClassOperationModel(WideOp::getOperationName(), dialect, operationHooks<WideOp>) {}
  int getOpPropertyByteSize() override { return sizeof(WideProperties); }
};

using WidePropertiesTest = SmallDialectTest<>;
TEST_F(WidePropertiesTest, AreAligned) {
  RegisteredOperationName::insert(std::make_unique<WideModel>(context.getLoadedDialect("t")), {});
  OperationName name("t.wide", &context);
  DictionaryAttr none = DictionaryAttr::get(&context);
  // Empty at first: 500 operations are created without an arena and 500 with one. It is declared
  // before `ops`, so the operations are destroyed first.
  std::optional<OperationArena> arena;
  std::vector<OwnedOperation> ops;
  for (size_t i = 0; i < 1000; ++i) {
    if (i == 500)
      arena.emplace();
    // Zero to four null operands change what else is stored in the operation, so a matching
    // address isn't just luck.
    ops.emplace_back(Operation::create(location, name, {}, std::vector<Value>(i % 5), none));
    ASSERT_EQ(reinterpret_cast<uintptr_t>(ops.back()->getPropertiesStorage().getStorage()) %
                  alignof(WideProperties),
              0u);
  }
}

}  // namespace
}  // namespace pyxo
