/*
 * Builds single operations from slices of six `i64` block arguments and checks how their flat
 * lists of operands or results divide into groups. The fixture appends each operation to one
 * block, so a test can compare a group with the arguments it was built from. Some tests change a
 * group through its mutable range, then read the recorded sizes and the neighbouring groups, since
 * a longer group shifts those behind it. Others read groups through adaptors, or set the sizes by
 * attribute name. Errors reach a collector that is attached to the context.
 */
#include <gtest/gtest.h>

#include "pyxo/ir/Builders.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/Verifier.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/syntax/Operands.h"
#include "test-dialect/ops/syntax/OptionalGroups.h"
#include "test-dialect/ops/syntax/Results.h"
#include "test-dialect/ops/syntax/TypeInference.h"
#include "tests/unit/pyxo/CollectedErrors.h"

// Tests groups of operands and results, in accessors, adaptors and builders.

using namespace pyxo;
using namespace test;

namespace {

class OperandGroupsTest : public testing::Test {
protected:
  OperandGroupsTest() {
    context.getOrLoadDialect<TestDialect>();
    // Six arguments bound what `values` can return: `start + count` must not exceed 6.
    for (unsigned i = 0; i < 6; ++i)
      block.addArgument(i64, location);
  }

  ValueRange values(unsigned start, unsigned count) {
    return ValueRange(block.getArguments()).slice(start, count);
  }
  /// Creates an operation, which is destroyed at the end of the test.
  template <class OpT, class... Args>
  OpT create(Args &&...arguments) {
    // The block owns what is appended here, so no test destroys its operations itself.
    builder.setInsertionPointToEnd(&block);
    return OpT::create(builder, location, std::forward<Args>(arguments)...);
  }
  Attribute sizes(dosk::ArrayRef<int32_t> elements) { return builder.getDenseI32ArrayAttr(elements); }

  // The order of the members matters. The builder, the location, the type and the collector are
  // initialized from the context, and the block with its operations is destroyed before it.
  PYXOContext context;
  OpBuilder builder{&context};
  Location location = builder.getUnknownLoc();
  Type i64 = builder.getI64Type();
  Block block;
  CollectedErrors errors{context};
};

TEST_F(OperandGroupsTest, ChangedGroupsUpdateTheirSizes) {
  auto op = create<FormatMultipleVariadicOperands>(values(0, 2), values(2, 1));
  EXPECT_EQ(op->getAttr("operandSegmentSizes"), sizes({2, 1}));
  // The new operands go in front of group 1, so the flat list becomes arguments 0, 1, 3, 4, 2.
  // Group 1 now starts at index 4 instead of 2 but must still read argument 2.
  op.getOperand0Mutable().append(values(3, 2));
  EXPECT_EQ(op->getAttr("operandSegmentSizes"), sizes({4, 1}));
  EXPECT_EQ(op.getOperand1(), values(2, 1));
  op.getOperand1Mutable().clear();
  EXPECT_EQ(op->getAttr("operandSegmentSizes"), sizes({4, 0}));

  // The null `Value` stands for an absent operand, so the optional group starts with size 0 and
  // grows to 1 with the assignment below.
  auto optional = create<FormatOptionalOperandResultAOp>(Type(), Value(), values(0, 1));
  EXPECT_FALSE(optional.getOptional());
  optional.getOptionalMutable().assign(block.getArgument(5));
  EXPECT_EQ(optional.getOptional(), block.getArgument(5));
  EXPECT_EQ(optional->getAttr("operandSegmentSizes"), sizes({1, 1}));
}

TEST_F(OperandGroupsTest, ChangedGroupsOfGroupsUpdateTheirSizes) {
  auto op = create<FormatVariadicOfVariadicOperand>(
      dosk::ArrayRef<ValueRange>{values(0, 2), values(2, 0), values(2, 1)});
  EXPECT_EQ(op.getOperandSegments(), (dosk::ArrayRef<int32_t>{2, 0, 1}));
  ASSERT_EQ(op.getOperandMutable().size(), 3u);
  // The empty group lies at index 2, between arguments 1 and 2. Appending there must leave group 0
  // alone and move group 2 from index 2 to 4.
  op.getOperandMutable()[1].append(values(3, 2));
  EXPECT_EQ(op.getOperandSegments(), (dosk::ArrayRef<int32_t>{2, 2, 1}));
  EXPECT_EQ(op.getOperand()[2], values(2, 1));
  // Changes one group after the other. Each change moves the groups behind it.
  for (MutableOperandRange group : op.getOperandMutable())
    group.append(values(5, 1));
  EXPECT_EQ(op.getOperandSegments(), (dosk::ArrayRef<int32_t>{3, 3, 2}));
  for (OperandRange group : op.getOperand())
    EXPECT_EQ(group.back(), block.getArgument(5));
  EXPECT_TRUE(succeeded(verify(op)));
}

TEST_F(OperandGroupsTest, GroupsWithoutSizesHaveEqualLengths) {
  // Without stored sizes, the number of operands decides: 5 operands for 2 groups give 5 / 2 = 2
  // each, rounded down. Argument 4 is then in neither group.
  auto op = create<FormatInferTypeAllOperandsAndTypesTwoOperandsOp>(values(0, 2), values(2, 3));
  EXPECT_EQ(op.getArgs0(), values(0, 2));
  EXPECT_EQ(op.getArgs1(), values(2, 2));
  EXPECT_EQ(op.getArgs1Mutable().size(), 2u);
}

TEST_F(OperandGroupsTest, AdaptorsReadTheGivenParts) {
  FormatMultipleVariadicOperands::Properties properties;
  // No operation exists here, so the adaptor can take the sizes only from these properties. They
  // add up to the 3 operands passed below.
  properties.operandSegmentSizes = {1, 2};
  FormatMultipleVariadicOperandsAdaptor adaptor(values(0, 3), DictionaryAttr(), properties);
  EXPECT_EQ(adaptor.getOperand0(), values(0, 1));
  EXPECT_EQ(adaptor.getOperand1(), values(1, 2));

  FormatVariadicOfVariadicOperandAdaptor groups(
      create<FormatVariadicOfVariadicOperand>(dosk::ArrayRef<ValueRange>{values(0, 2), values(2, 1)}));
  ASSERT_EQ(groups.getOperand().size(), 2u);
  // The only group of this class spans the whole flat list, so it starts at 0 and takes the total
  // of 3 that is passed in.
  EXPECT_EQ(groups.getODSOperandIndexAndLength(0, 3), GroupSlice(0, 3));
  // An adaptor can't be created from another operation class, because the properties differ.
  static_assert(
      !std::is_constructible_v<FormatVariadicOfVariadicOperandAdaptor, FormatMultipleVariadicOperands>);
  static_assert(!std::is_constructible_v<FormatVariadicOfVariadicOperandAdaptor, Operation *>);
  EXPECT_EQ(groups.getOperand()[1], values(2, 1));
  EXPECT_TRUE(succeeded(groups.verify(location)));
  // An adaptor made from operands alone has no attributes, so each of these two calls stops at a
  // missing one and adds one error, in this order.
  EXPECT_TRUE(failed(FormatVariadicOfVariadicOperandAdaptor(values(0, 1)).verify(location)));
  EXPECT_TRUE(failed(VariadicArgsTypesSplitAdaptor(values(0, 1)).verify(location)));
  EXPECT_EQ(errors, (std::vector<std::string>{
                        "'test.format_variadic_of_variadic_operand' op requires attribute 'operand_segments'",
                        "'test.variadic_args_types_split' op requires attribute 'str'"}));
}

TEST_F(OperandGroupsTest, SizesCanBeSetByBothNamesIfTheyFit) {
  auto op = create<FormatMultipleVariadicResults>(TypeRange{i64, i64}, TypeRange(i64));
  // Sets under one name and reads under the other, which shows that both reach the same stored
  // sizes.
  auto set = [&](dosk::StringRef name, Attribute value) {
    op->setInherentAttr(builder.getStringAttr(name), value);
    return op->getInherentAttr("result_segment_sizes");
  };
  // A wrong number of entries, a wrong kind of attribute, a null attribute and the name for
  // operand sizes each leave the old sizes in place. Only two entries under a result name are
  // taken.
  EXPECT_EQ(set("resultSegmentSizes", sizes({1, 1, 1})), sizes({2, 1}));
  EXPECT_EQ(set("resultSegmentSizes", builder.getUnitAttr()), sizes({2, 1}));
  EXPECT_EQ(set("resultSegmentSizes", Attribute()), sizes({2, 1}));
  EXPECT_EQ(set("operandSegmentSizes", sizes({1, 2})), sizes({2, 1}));
  EXPECT_EQ(set("result_segment_sizes", sizes({1, 2})), sizes({1, 2}));
  EXPECT_EQ(op.getResult1().size(), 2u);
}

TEST_F(OperandGroupsTest, BuildersWithOneListOfTypesSetNoSizes) {
  // One flat list doesn't say where the first group ends, so the sizes stay 0 although there are
  // two results. The second builder gets the groups separately and records them, with the null
  // type as an absent result.
  EXPECT_EQ(create<FormatMultipleVariadicResults>(TypeRange{i64, i64})->getAttr("resultSegmentSizes"),
            sizes({0, 0}));
  EXPECT_EQ(create<FormatOptionalResultAOp>(Type(), TypeRange{i64, i64})->getAttr("resultSegmentSizes"),
            sizes({0, 2}));
}

}  // namespace
