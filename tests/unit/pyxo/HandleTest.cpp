/*
 * Checks that handles to operations, types, attributes and values compare and hash like pointers,
 * and that walks and type conversions accept callables of many shapes. Tests that build operations
 * use the fixture's builder and destroy the outermost operation themselves. The callables count
 * their calls, so the expected totals show both which operations were reached and whether state
 * survives between calls. The last test attaches a partial interface model to one operation class
 * and queries both overloads.
 */
#include <unordered_set>

#include "SmallDialect.h"
#include "pyxo/interfaces/RegionBranchOpInterface.h"
#include "pyxo/interfaces/ShapedType.h"
#include "pyxo/rewrite/TypeConverter.h"

using namespace pyxo;

namespace {

struct Move : SmallOp<Move> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.move"; }
};
struct Stay : SmallOp<Stay> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.stay"; }
};

using HandleTest = SmallDialectTest<Move, Stay>;

template <class Handle>
void expectNullOnly(Handle null, Handle other) {
  EXPECT_TRUE(null == nullptr && nullptr == null && other != nullptr && nullptr != other);
  EXPECT_FALSE(null != nullptr || nullptr != null || other == nullptr || nullptr == other);
  EXPECT_TRUE(null != other && other == other);
  // `other` goes in twice, so a size of 2 needs equal handles to hash alike and the null handle to
  // work as a key.
  EXPECT_EQ((std::unordered_set<Handle>{null, other, other}).size(), 2u);
}

TEST_F(HandleTest, CompareAndHashLikePointers) {
  Type tensor = RankedTensorType::get({2}, i32);
  auto move = builder.create<Move>(location, TypeRange(i32));
  expectNullOnly(Move(), move);
  expectNullOnly(OpState(), OpState(move));
  expectNullOnly(Type(), i32);
  expectNullOnly(IntegerType(), cast<IntegerType>(i32));
  expectNullOnly(ShapedType(), cast<ShapedType>(tensor));
  expectNullOnly(StringAttr(), builder.getStringAttr("a"));
  expectNullOnly(Value(), Value(move->getResult(0)));
  expectNullOnly(OpResult(), move->getResult(0));
  EXPECT_TRUE(move == move.getOperation() && i32 == cast<IntegerType>(i32) &&
              tensor == cast<ShapedType>(tensor));
  move->destroy();
}

// Plain functions cannot capture, so they count here; a test must reset the counter between walks.
unsigned visits = 0;
void visit(Move) { ++visits; }
WalkResult visitAndStop(const Move &) noexcept {
  ++visits;
  return WalkResult::Interrupt;
}

TEST_F(HandleTest, WalksAcceptAnyCallable) {
  Operation *root = builder.create<Stay>(location, TypeRange(), ValueRange(), 1);
  builder.createBlock(&root->getRegion(0));
  builder.create<Move>(location);
  builder.create<Stay>(location);
  builder.create<Move>(location);

  unsigned count = 0;
  root->walk(visit);
  // Reads and resets in one step, so the interrupted walk below starts from 0.
  EXPECT_EQ(std::exchange(visits, 0), 2u);
  EXPECT_EQ(root->walk(&visitAndStop), WalkResult::Interrupt);
  EXPECT_EQ(visits, 1u);
  root->walk([&](const Move &) noexcept { ++count; });
  // `mine` reaches 2 only if the walk calls one and the same callable object; a fresh copy per
  // call would add 1 + 1.
  root->walk([&, mine = 0u](Move) mutable { count += ++mine; });
  root->walk([&, mine = 0u](Operation *) mutable noexcept { count += ++mine; });
  // The `Operation *` callable also sees the root and the nested `Stay`, hence four calls: 2 + 3 +
  // 10 = 15.
  EXPECT_EQ(count, 2u + (1 + 2) + (1 + 2 + 3 + 4));
  root->destroy();
}

Type widen(IntegerType type) { return IntegerType::get(type.getContext(), 2 * type.getWidth()); }
Type refuse(const FloatType &) noexcept { return Type(); }

TEST_F(HandleTest, ConversionsAcceptAnyCallable) {
  TypeConverter converter;
  converter.addConversion(widen);
  converter.addConversion(&refuse);
  EXPECT_EQ(converter.convertType(i32), builder.getI64Type());
  EXPECT_EQ(converter.convertType(f32), Type());
  // Must take precedence over `refuse`, which was added earlier. The second result differs from
  // the first, so a cached answer would fail here.
  converter.addConversion([this, calls = 0](FloatType) mutable noexcept { return ++calls == 2 ? i32 : f32; });
  EXPECT_EQ(converter.convertType(f32), f32);
  EXPECT_EQ(converter.convertType(f32), i32);
}

/// Defines only one of the two overloads of `getSuccessorRegions`.
struct LoopModel : RegionBranchOpInterface::Defaults {
  static void getSuccessorRegions(Operation *op, RegionBranchPoint,
                                  dosk::SmallVectorImpl<RegionSuccessor> &successors) {
    successors.push_back(RegionSuccessor(&op->getRegion(0)));
  }
};

TEST_F(HandleTest, ModelsKeepTheDefaultsOfOtherOverloads) {
  RegionBranchOpInterface::attachModel<Stay, LoopModel>(&context);
  Operation *loop = builder.create<Stay>(location, TypeRange(), ValueRange(), 1);
  builder.createBlock(&loop->getRegion(0));
  dosk::SmallVector<RegionSuccessor> successors;
  cast<RegionBranchOpInterface>(loop).getSuccessorRegions(RegionBranchPoint::parent(), successors);
  EXPECT_EQ(successors.size(), 1u);
  // `successors` is not cleared, so an unchanged size means that this call added nothing.
  cast<RegionBranchOpInterface>(loop).getSuccessorRegions(loop->getRegion(0), successors);
  EXPECT_EQ(successors.size(), 1u) << "the block has no terminator, so the default adds no successor";
  loop->destroy();
}

}  // namespace
