/*
 * Checks what the interfaces answer by themselves when an operation class supplies little more
 * than fixed values. The tests create such an operation, cast it to the interface and call methods
 * that the class doesn't define, so the results must follow from the methods that it does define
 * or from a fixed default. The last test looks at effect objects instead. The operations are in no
 * block, so each test destroys its own, users before the operations whose results they use.
 */
#include "SmallDialect.h"
#include "pyxo/interfaces/BufferizableOpInterface.h"
#include "pyxo/interfaces/PromotableAliaserInterface.h"
#include "pyxo/interfaces/PromotableOpInterface.h"
#include "pyxo/interfaces/ReifyRankedShapedTypeOpInterface.h"
#include "pyxo/interfaces/SideEffects.h"
#include "pyxo/interfaces/ValueBoundsOpInterface.h"

// Tests the default implementations of interface methods, on operations that define only the required
// methods.

using namespace pyxo;

namespace {

/// States that its results have the shapes 2x3 and 4.
struct Sized : SmallOp<Sized, ReifyRankedShapedTypeOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.sized"; }
  // Fills in one list of sizes per result. It doesn't look at the actual results, so a test can
  // ask for these shapes on an operation that was created without any.
  dosk::LogicalResult reifyResultShapes(OpBuilder &builder, ReifiedRankedShapedTypeDims &shapes) const {
    shapes = {{builder.getIndexAttr(2), builder.getIndexAttr(3)}, {builder.getIndexAttr(4)}};
    return dosk::success();
  }
};

// Supplies the method that the aliaser interface requires, for both classes below, and reports no
// aliases. It is a template on the operation class because `SmallOp` takes its traits in this
// form.
template <class Concrete>
struct Aliasing {
  void getPromotableSlotAliases(OpOperand &, const MemorySlot &, dosk::SmallVectorImpl<MemorySlot> &) const {}
};

// Has the aliaser interface alone, which the verifier must refuse.
struct Alias : SmallOp<Alias, PromotableAliaserInterface::Trait, Aliasing> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.alias"; }
};

// Has a promotable interface as well, which makes it a valid aliaser.
struct RemovableAlias
    : SmallOp<RemovableAlias, PromotableOpInterface::Trait, PromotableAliaserInterface::Trait, Aliasing> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.removable_alias"; }
  bool canUsesBeRemoved(const dosk::SmallPtrSetImpl<OpOperand *> &, dosk::SmallVectorImpl<OpOperand *> &,
                        const DataLayout &) const {
    return true;
  }
  DeletionKind removeBlockingUses(const dosk::SmallPtrSetImpl<OpOperand *> &, OpBuilder &) const {
    return DeletionKind::Delete;
  }
};

/// Reads and writes its operands in place. The result is the same buffer.
struct Update : SmallOp<Update, bufferization::BufferizableOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.update"; }
  bool bufferizesToMemoryRead(OpOperand &, const bufferization::AnalysisState &) const { return true; }
  bool bufferizesToMemoryWrite(OpOperand &, const bufferization::AnalysisState &) const { return true; }
  // Names result 0 for whichever operand is asked about, so it must not be called on an operation
  // without results.
  bufferization::AliasingValueList getAliasingValues(OpOperand &,
                                                     const bufferization::AnalysisState &) const {
    return {{getOperation()->getResult(0), bufferization::BufferRelation::Equivalent}};
  }
  // The opposite direction: all operands are equivalent to the value. Without operands the list is
  // empty, and then nothing aliases the result.
  bufferization::AliasingOpOperandList getAliasingOpOperands(Value,
                                                             const bufferization::AnalysisState &) const {
    bufferization::AliasingOpOperandList operands;
    for (OpOperand &operand : getOperation()->getOpOperands())
      operands.push_back({&operand, bufferization::BufferRelation::Equivalent});
    return operands;
  }
  // The test only asks about aliases, writes and types, so the bufferization itself may simply
  // fail.
  dosk::LogicalResult bufferize(RewriterBase &, const bufferization::BufferizationOptions &,
                                bufferization::BufferizationState &) const {
    return dosk::failure();
  }
  dosk::FailureOr<bufferization::BufferLikeType> getBufferType(Value,
                                                               const bufferization::BufferizationOptions &,
                                                               const bufferization::BufferizationState &,
                                                               dosk::SmallVector<Value, 6> &) const {
    return dosk::failure();
  }
};

/// States that its result is between 4 and 7.
struct Die : SmallOp<Die, ValueBoundsOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.die"; }
  // Both bounds are inclusive: 4, 5, 6 and 7 are possible. Their order matters, because the test
  // compares the stored list.
  void populateBoundsForIndexValue(Value value, ValueBoundsConstraintSet &constraints) const {
    constraints.addBound(value, ValueBoundsConstraintSet::GE, 4);
    constraints.addBound(value, ValueBoundsConstraintSet::LE, 7);
  }
};

using OperationDefaultsTest = SmallDialectTest<Sized, Alias, RemovableAlias, Update, Die>;

TEST_F(OperationDefaultsTest, BoundsAreStoredAsStated) {
  using Set = ValueBoundsConstraintSet;
  Operation *op = builder.create<Die>(location, TypeRange(builder.getIndexType()));
  Value number = op->getResult(0);
  Set constraints;
  cast<ValueBoundsOpInterface>(op).populateBoundsForIndexValue(number, constraints);
  // `Die` doesn't define this method. The default must add no bounds, so the list below still has
  // two entries.
  cast<ValueBoundsOpInterface>(op).populateBoundsForShapedValueDim(number, 0, constraints);
  EXPECT_EQ(constraints.getBounds(),
            (dosk::ArrayRef<Set::Bound>{{number, Set::GE, 4}, {number, Set::LE, 7}}));
  op->destroy();
}

// `Sized` only states all shapes at once. The methods for a single result or dimension have to
// pick from that list and check the index.
TEST_F(OperationDefaultsTest, SingleShapesDeriveFromAllShapes) {
  Operation *op = builder.create<Sized>(location);
  auto sized = cast<ReifyRankedShapedTypeOpInterface>(op);
  // Result 0 has the sizes 2 and 3, so its dimension 1 is 3.
  EXPECT_EQ(*sized.reifyDimOfResult(builder, 0, 1), OpFoldResult(builder.getIndexAttr(3)));
  EXPECT_EQ(sized.reifyShapeOfResult(builder, 1)->size(), 1u);
  EXPECT_TRUE(errors.empty());
  // There are shapes for the results 0 and 1, so -1 and 2 are the nearest invalid indices on both
  // sides.
  for (int result : {-1, 2})
    EXPECT_TRUE(failed(sized.reifyShapeOfResult(builder, result)));
  // Result 0 has the dimensions 0 and 1, so the same two numbers are out of range here.
  for (int dimension : {-1, 2})
    EXPECT_TRUE(failed(sized.reifyDimOfResult(builder, 0, dimension)));
  // Each failed call reports exactly one message, in the order of the calls.
  EXPECT_EQ(errors, (std::vector<std::string>{
                        "'t.sized' op invalid result index", "'t.sized' op invalid result index",
                        "'t.sized' op invalid dimension", "'t.sized' op invalid dimension"}));
  op->destroy();
}

TEST_F(OperationDefaultsTest, AliasersMustImplementAPromotableInterface) {
  Operation *alias = builder.create<Alias>(location);
  Operation *removable = builder.create<RemovableAlias>(location);
  EXPECT_EQ(getComplaint(alias),
            "'t.alias' op implements `PromotableAliaserInterface` but must also implement "
            "`PromotableOpInterface` or `PromotableMemOpInterface`.");
  // An empty string stands for no complaint.
  EXPECT_EQ(getComplaint(removable), "");
  EXPECT_FALSE(cast<PromotableOpInterface>(removable).requiresReplacedValues());
  alias->destroy();
  removable->destroy();
}

TEST_F(OperationDefaultsTest, BufferizationFollowsAliases) {
  Type tensor = RankedTensorType::get({4}, f32);
  // The tensor goes to `op` and the number to `scalar`, so there is one user with tensors and one
  // without.
  Operation *source = builder.create<Update>(location, TypeRange{tensor, i32});
  Operation *op = builder.create<Update>(location, TypeRange(tensor), source->getResult(0));
  Operation *scalar = builder.create<Update>(location, TypeRange(), source->getResult(1));
  auto update = cast<bufferization::BufferizableOpInterface>(op);
  bufferization::AnalysisState state;
  // The result aliases the operand, and the operand is written, so the result counts as written,
  // too. `source` has no operands, so the same question gets the answer no.
  EXPECT_TRUE(update.resultBufferizesToMemoryWrite(op->getResult(0), state));
  EXPECT_FALSE(cast<bufferization::BufferizableOpInterface>(source).resultBufferizesToMemoryWrite(
      source->getResult(0), state))
      << "nothing aliases its result";
  EXPECT_TRUE(update.hasTensorSemantics());
  EXPECT_FALSE(cast<bufferization::BufferizableOpInterface>(scalar).hasTensorSemantics());
  // These two answers are defaults that `Update` doesn't override.
  EXPECT_FALSE(update.isRepetitiveRegion(0));
  EXPECT_FALSE(update.mustBufferizeInPlace(op->getOpOperand(0), state));
  // The users go first, because `source` owns the results that they use.
  scalar->destroy();
  op->destroy();
  source->destroy();
}

TEST_F(OperationDefaultsTest, EffectsOnUnaddressableResourcesHaveNoValue) {
  // A resource without addresses: a value can't say which part of it an effect concerns.
  struct Counter : SideEffects::Resource::Base<Counter> {
    dosk::StringRef getName() const override { return "counter"; }
    bool isAddressable() const override { return false; }
  };
  Operation *op = builder.create<Sized>(location, TypeRange(i32));
  OpResult result = op->getResult(0);
  using MemoryEffects::EffectInstance;
  EXPECT_EQ(EffectInstance(MemoryEffects::Read::get(), result).getValue(), result);
  // The same effect as above, but on `Counter`: the value that was passed in is dropped.
  EXPECT_EQ(EffectInstance(MemoryEffects::Read::get(), result, Counter::get()).getValue(), Value());
  auto symbol = SymbolRefAttr::get(&context, "s");
  // Unlike a value, a symbol is kept as the target, even though the resource isn't addressable.
  EXPECT_EQ(EffectInstance(MemoryEffects::Write::get(), symbol, Counter::get()).getTarget(),
            SideEffects::EffectTarget(symbol));
  // A null symbol is the same as no target.
  EXPECT_EQ(EffectInstance(MemoryEffects::Write::get(), SymbolRefAttr()).getTarget(),
            SideEffects::EffectTarget());
  // `Counter` names no parent, so it gets the default resource.
  EXPECT_EQ(Counter::get()->getParent(), SideEffects::DefaultResource::get());
  op->destroy();
}

}  // namespace
