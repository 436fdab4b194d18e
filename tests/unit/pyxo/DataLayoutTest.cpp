/*
 * Checks how data layouts are found, computed and verified. An operation with a layout attribute
 * and a model for the `index` type stand in for real ones, and the fixture nests two such scopes
 * with 20 and 30 bits for an index. Queries go through `DataLayout`, which hands the matching
 * entries of a scope to the model. The verifier tests change the attributes of the inner scope
 * step by step and compare the first complaint.
 */
#include "pyxo/interfaces/DataLayout.h"

#include "SmallDialect.h"
#include "pyxo/dialects/dlti/DLTIDialect.h"
#include "pyxo/interfaces/DataLayoutTypeInterface.h"
#include "pyxo/interfaces/Traits.h"

using namespace pyxo;

namespace {

struct Scope : SmallOp<Scope, HasDefaultDLTIDataLayout, DataLayoutOpInterface::Trait> {
  using SmallOp::SmallOp;
  static dosk::StringRef getOperationName() { return "t.scope"; }
};

/// A data layout model for `index`: the width comes from the layout entry, and is 16 bits without an entry.
/// The width in an inner scope must not be smaller than in the outer scope.
struct IndexModel : DataLayoutTypeInterface::Defaults {
  // Reads the first entry and ignores others. The functions below for size, index width,
  // compatibility and verification share it, so they agree on 16 bits when a scope has no entry.
  static uint64_t getBits(DataLayoutEntryListRef entries) {
    return entries.empty() ? 16 : cast<IntegerAttr>(entries.front().getValue()).getUInt();
  }
  static dosk::TypeSize getTypeSizeInBits(Type, const DataLayout &, DataLayoutEntryListRef entries) {
    return dosk::TypeSize::getFixed(getBits(entries));
  }
  static uint64_t getABIAlignment(Type, const DataLayout &, DataLayoutEntryListRef) { return 2; }
  static uint64_t getPreferredAlignment(Type, const DataLayout &, DataLayoutEntryListRef) { return 4; }
  static std::optional<uint64_t> getIndexBitwidth(Type, const DataLayout &, DataLayoutEntryListRef entries) {
    return getBits(entries);
  }
  static bool areCompatible(Type, DataLayoutEntryListRef outer, DataLayoutEntryListRef inner,
                            DataLayoutSpecInterface, const DataLayoutIdentifiedEntryMap &) {
    // With 20 bits outside, 30 inside is accepted and 10 is refused.
    return getBits(outer) <= getBits(inner);
  }
  static dosk::LogicalResult verifyEntries(Type, DataLayoutEntryListRef entries, Location location) {
    if (getBits(entries) > 0)
      return dosk::success();
    return emitError(location, "an index needs bits");
  }
};

class DataLayoutTest : public SmallDialectTest<Scope> {
protected:
  // The order matters. The dialect must be loaded before its attributes are created, and the
  // insertion point moves into a new block of the outer scope before the inner one is made, so
  // that the two nest. `index` comes from the inherited builder and is ready before this body
  // runs.
  DataLayoutTest() {
    context.getOrLoadDialect<DLTIDialect>();
    DataLayoutTypeInterface::attachModel<IndexType, IndexModel>(&context);
    builder.setInsertionPointToEnd(&top);
    outer = makeScope(20);
    builder.setInsertionPointToEnd(&outer->getRegion(0).emplaceBlock());
    inner = makeScope(30);
  }

  Operation *makeScope(int64_t indexBits) {
    Operation *scope = builder.create<Scope>(location, TypeRange(), ValueRange(), 1);
    setIndexBits(scope, indexBits);
    return scope;
  }
  void setIndexBits(Operation *scope, int64_t bits) {
    Attribute entry = DataLayoutEntryAttr::get(index, builder.getI32IntegerAttr(static_cast<int32_t>(bits)));
    scope->setAttr("x.layout", DataLayoutSpecAttr::get(&context, cast<DataLayoutEntryInterface>(entry)));
  }

  Block top;
  Type index = builder.getIndexType();
  Operation *outer;
  Operation *inner;
};

TEST_F(DataLayoutTest, LayoutsComeFromTheClosestEnclosingScope) {
  // `closest` starts outside of the given operation. Nothing encloses the outer scope, so the
  // default of 16 applies, and the inner scope gets the 20 of the outer one. These 20 bits round
  // up to 3 bytes. A `DataLayout` made from the inner scope itself uses its own 30.
  EXPECT_EQ(DataLayout::closest(outer).getTypeSizeInBits(index), 16u);
  EXPECT_EQ(DataLayout::closest(inner).getTypeSizeInBits(index), 20u);
  EXPECT_EQ(DataLayout::closest(inner).getTypeSize(index), 3u)
      << "the interface's default rounds up to bytes";
  EXPECT_EQ(DataLayout(cast<DataLayoutOpInterface>(inner)).getTypeIndexBitwidth(index), 30u);
}

TEST_F(DataLayoutTest, DefaultsOfBuiltinTypes) {
  struct Case {
    Type type;
    uint64_t bits, bytes, alignment;
  } cases[] = {
      {builder.getIntegerType(1), 1, 1, 1},       {builder.getIntegerType(17), 17, 3, 4},
      {builder.getF64Type(), 64, 8, 8},           {ComplexType::get(f32), 64, 8, 8},
      {VectorType::get({2, 3}, i32), 192, 24, 8}, {VectorType::get({}, i32), 32, 4, 4},
      {MemRefType::get({100}, f32), 64, 8, 8},
  };
  // The second layout has an entry for `index` alone, so the numbers must be the same as in the
  // default layout. For example, vector<2x3xi32> has 6 * 32 = 192 bits or 24 bytes, and i17 needs
  // 3 bytes.
  for (const DataLayout &layout : {DataLayout(), DataLayout::closest(inner)})
    for (const Case &test : cases) {
      EXPECT_EQ(layout.getTypeSizeInBits(test.type), test.bits);
      EXPECT_EQ(layout.getTypeSize(test.type), test.bytes);
      EXPECT_EQ(layout.getTypeABIAlignment(test.type), test.alignment);
    }
  EXPECT_TRUE(DataLayout().getTypeSize(VectorType::get({4}, i32, {true})).isScalable());
}

TEST_F(DataLayoutTest, TypesVerifyTheirLayoutEntries) {
  EXPECT_EQ(getComplaint(inner), "");
  setIndexBits(inner, 10);
  EXPECT_EQ(getComplaint(inner), "'t.scope' op data layout of index does not fit the enclosing one");
  // Zero is also less than the 20 bits outside, but the complaint comes from the model. So entries
  // are verified before they are compared with the enclosing scope. The second specification below
  // is in turn reported before the bad entry, which is still there.
  setIndexBits(inner, 0);
  EXPECT_EQ(getComplaint(inner), "an index needs bits");
  inner->setAttr("x.more", inner->getAttr("x.layout"));
  EXPECT_EQ(getComplaint(inner), "'t.scope' op expected one data layout specification, but had 2");
}

TEST_F(DataLayoutTest, AlignmentsAreUnsigned) {
  Attribute entry = DataLayoutEntryAttr::get(builder.getStringAttr("stack"),
                                             builder.getIntegerAttr(builder.getIntegerType(8), 128));
  // As a signed 8-bit number, this bit pattern would be -128.
  EXPECT_EQ(pyxo::detail::getDefaultStackAlignment(cast<DataLayoutEntryInterface>(entry)), 128u);
}

}  // namespace
