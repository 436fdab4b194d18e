#include "SmallDialect.h"
#include "pyxo/interfaces/LinalgOp.h"

using namespace pyxo;
using utils::IteratorType;

namespace {

struct Leaf : SmallOp<Leaf> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.plain"; }
};

/// An operation whose last operand is the initial value of its result. Its maps and iterator types come from
/// attributes, which might be missing.
template <class Concrete, template <class> class... Traits>
struct NestOp : SmallOp<Concrete, Traits...> {
  using SmallOp<Concrete, Traits...>::SmallOp;
  MutableOperandRange getDpsInitsMutable() const {
    unsigned count = this->getOperation()->getNumOperands();
    return MutableOperandRange(this->getOperation(), count ? count - 1 : 0, count ? 1 : 0);
  }
  ArrayAttr getIndexingMaps() const {
    return this->getOperation()->template getAttrOfType<ArrayAttr>("maps");
  }
  dosk::SmallVector<IteratorType> getIteratorTypesArray() const {
    dosk::SmallVector<IteratorType> types;
    if (auto words = this->getOperation()->template getAttrOfType<ArrayAttr>("loops"))
      for (Attribute word : words)
        types.push_back(*utils::symbolizeIteratorType(cast<StringAttr>(word).getValue()));
    return types;
  }
  linalg::RegionBuilder getRegionBuilder() const { return nullptr; }
  std::string getLibraryCallName() const { return ""; }
  bool hasIndexSemantics() const { return false; }
  bool hasDynamicShape() const { return true; }
};

struct Nest : NestOp<Nest, DestinationStyleOpInterface::Trait, IndexingMapOpInterface::Trait,
                     linalg::LinalgOp::Trait> {
  using NestOp::NestOp;
  static dosk::StringRef getOperationName() { return "t.nest"; }
};
/// Like `Nest`, but lists LinalgOp before the other interfaces.
struct Reversed : NestOp<Reversed, linalg::LinalgOp::Trait, IndexingMapOpInterface::Trait,
                         DestinationStyleOpInterface::Trait> {
  using NestOp::NestOp;
  static dosk::StringRef getOperationName() { return "t.reversed"; }
};

/// Tests the interfaces on the product of a 2x3 and a 3x4 matrix.
class StructuredOpsTest : public SmallDialectTest<Leaf, Nest, Reversed> {
protected:
  StructuredOpsTest() {
    builder.setInsertionPointToEnd(&top);
    Operation *values = builder.create<Leaf>(
        location, TypeRange{RankedTensorType::get({2, 3}, f32), RankedTensorType::get({3, 4}, f32),
                            RankedTensorType::get({2, 4}, f32)});
    op = builder.create<Nest>(location, TypeRange(values->getResult(2).getType()), values->getResults(), 1);
    op->setAttr("maps", builder.getArrayAttr({makeMap(0, 2), makeMap(2, 1), makeMap(0, 1)}));
    op->setAttr("loops",
                builder.getArrayAttr({builder.getStringAttr("parallel"), builder.getStringAttr("parallel"),
                                      builder.getStringAttr("reduction")}));
    body = builder.createBlock(&op->getRegion(0), nullptr, {f32, f32, f32}, {location, location, location});
    builder.create<Leaf>(location, TypeRange(), ValueRange(body->getArguments().take_back(1)));
  }

  /// Returns the map `(d0, d1, d2) -> (dA, dB)`, where A is `first` and B is `second`.
  Attribute makeMap(unsigned first, unsigned second) {
    return AffineMapAttr::get(AffineMap::get(&context, 3, 0, 2, {{0, first, 1}, {1, second, 1}}));
  }

  Block top;
  linalg::LinalgOp op;
  Block *body;
};

TEST_F(StructuredOpsTest, InterfaceMethodsDeriveFromMapsAndLoops) {
  EXPECT_EQ(getComplaint(op), "");
  EXPECT_EQ(op.getNumLoops(), 3u);
  EXPECT_EQ(op.getNumParallelLoops(), 2u);
  EXPECT_FALSE(op.hasSingleReductionLoop());
  dosk::SmallVector<unsigned> reductions;
  op.getReductionDims(reductions);
  EXPECT_EQ(reductions, dosk::SmallVector<unsigned>{2u});
  EXPECT_EQ(op.getStaticLoopRanges(), (dosk::SmallVector<int64_t, 4>{2, 4, 3}))
      << "a method of a base interface";
  EXPECT_EQ(op.getDpsInits()[0], op->getOperand(2));
  EXPECT_EQ(Nest(op).getNumLoops(), 3u) << "the class inherits the interface methods";
  EXPECT_TRUE(op.hasDynamicShape()) << "the class overrides the default";

  OpOperand &init = op->getOpOperand(2);
  EXPECT_EQ(op.getRegionInputArgs().size(), 2u);
  EXPECT_EQ(op.getMatchingBlockArgument(&init), body->getArgument(2));
  EXPECT_EQ(op.getMatchingYieldValue(&init), &body->getTerminator()->getOpOperand(0));
  EXPECT_TRUE(op.isInitTensor(&init));
  EXPECT_FALSE(op.payloadUsesValueFromOperand(&op->getOpOperand(0)));

  dosk::SmallVector<std::pair<Value, unsigned>> dimensions;
  op.mapIterationSpaceDimToAllOperandDims(2, dimensions);
  EXPECT_EQ(dimensions,
            (dosk::SmallVector<std::pair<Value, unsigned>>{{op->getOperand(0), 1}, {op->getOperand(1), 0}}));
  EXPECT_TRUE(op.canOpOperandsBeDropped(&init));
  EXPECT_FALSE(op.canOpOperandsBeDropped({&op->getOpOperand(0), &op->getOpOperand(1)}))
      << "loop 2 would be unknown";
}

TEST_F(StructuredOpsTest, BaseInterfacesMayBeListedLater) {
  linalg::LinalgOp reversed = builder.create<Reversed>(location, TypeRange(), op->getOperands());
  EXPECT_EQ(reversed.getNumDpsInits(), 1u);
  EXPECT_EQ(reversed.getDpsInits()[0], op->getOperand(2));
  EXPECT_TRUE(reversed.getStaticLoopRanges().empty());
  reversed->erase();
}

TEST_F(StructuredOpsTest, UnsuitableAttributesAreReportedAndCauseNoCrash) {
  struct Case {
    const char *attribute;
    Attribute value;
    const char *complaint;
  } cases[] = {
      {"maps", nullptr, "'t.nest' op expected an indexing map for each of its 3 operands, but had 0"},
      {"maps", builder.getArrayAttr({makeMap(0, 1), builder.getUnitAttr(), makeMap(0, 1)}),
       "'t.nest' op expected indexing map #1 to be an affine map"},
      {"loops", nullptr,
       "'t.nest' op expected indexing map #0 to have 0 inputs, one for each loop, but had 3"},
  };
  for (const Case &test : cases) {
    Attribute before = op->removeAttr(test.attribute);
    if (test.value)
      op->setAttr(test.attribute, test.value);
    EXPECT_EQ(getComplaint(op), test.complaint);
    for (OpOperand &operand : op->getOpOperands()) {
      op.getMatchingIndexingMap(&operand);
      op.getMatchingYieldValue(&operand);
    }
    op.getStaticLoopRanges();
    op.mapIterationSpaceDimToOperandDim(7).has_value();
    op->setAttr(test.attribute, before);
  }
  body->getTerminator()->erase();
  body->eraseArgument(2);
  EXPECT_EQ(getComplaint(op), "'t.nest' op expected a block argument for each of its 3 operands, but had 2");
  EXPECT_FALSE(op.isInitTensor(&op->getOpOperand(2)));
}

}  // namespace
