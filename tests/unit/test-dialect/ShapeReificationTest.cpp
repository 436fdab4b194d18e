/*
 * Asks operations for the sizes of their results in three ways: all shapes at once, the shape of
 * one result, or a single dimension. The operands are a matrix with one dynamic size and a list of
 * five elements, both made by the fixture. A fixed size comes back as a constant and a dynamic one
 * as a "tensor.dim", which `describe` turns into short text for the comparisons. The tests also
 * tell a failed request from one that succeeds without knowing the size.
 */
#include <gtest/gtest.h>

#include "pyxo/dialects/tensor/TensorOps.h"
#include "pyxo/ir/Builders.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/Conversions.h"
#include "test-dialect/ops/ShapeReification.h"
#include "test-dialect/ops/TypeInference.h"

// Tests how operations compute the sizes of their results.

using namespace pyxo;
using namespace test;

namespace {

class ShapeReificationTest : public testing::Test {
protected:
  ShapeReificationTest() {
    context.getOrLoadDialect<TestDialect>();
    builder.setInsertionPointToEnd(&block);
    matrix = TestTypeProducerOp::create(builder, location, matrixType)->getResult(0);
    list = TestTypeProducerOp::create(builder, location, listType)->getResult(0);
  }
  // The operations refer to the context, so they are erased before the members are destroyed.
  ~ShapeReificationTest() override { block.clear(); }

  template <class OpT>
  OpT create() {
    // Result 0 has the matrix type and result 1 the list type, in the same order as the operands.
    // Operations that use the opposite operand therefore describe result 0 as "5 ", although its
    // type has two dimensions.
    return OpT::create(builder, location, Type(matrixType), Type(listType), matrix, list);
  }
  /// Describes a size: a constant by its number, and the result of a "tensor.dim" on `matrix` by "dim".
  std::string describe(OpFoldResult size) {
    if (auto number = dyn_cast<IntegerAttr>(size.getAttribute()))
      return std::to_string(number.getInt());
    // A "tensor.dim" on another tensor counts as "another value", so a mix-up of the operands is
    // noticed. `size` must not be empty here, which `ask` makes sure of.
    auto dim = size.getValue().getDefiningOp<tensor::DimOp>();
    return dim && dim.getSource() == matrix ? "dim" : "another value";
  }
  template <class Sizes>
  std::string describeAll(const Sizes &sizes) {
    std::string text;
    // Each size is followed by a space, also the last one, hence expected texts such as "2 dim ".
    for (OpFoldResult size : sizes)
      text += describe(size) + " ";
    return text;
  }

  PYXOContext context;
  OpBuilder builder{&context};
  Location location = builder.getUnknownLoc();
  Block block;
  // The second dimension is the one size in these types that isn't a constant.
  RankedTensorType matrixType = RankedTensorType::get({2, ShapedType::kDynamic}, builder.getF32Type());
  RankedTensorType listType = RankedTensorType::get({5}, builder.getF32Type());
  Value matrix, list;
};

TEST_F(ShapeReificationTest, ResultsHaveTheSizesOfTheOppositeOperands) {
  ReifiedRankedShapedTypeDims shapes;
  auto byResults = create<ReifyShapedTypeUsingReifyResultShapesOp>();
  ASSERT_TRUE(succeeded(byResults.reifyResultShapes(builder, shapes)));
  ASSERT_EQ(shapes.size(), 2u);
  EXPECT_EQ(describeAll(shapes[0]), "5 ");
  EXPECT_EQ(describeAll(shapes[1]), "2 dim ");

  auto byShape = create<ReifyShapedTypeUsingReifyShapeOfResultOp>();
  // This operation answers for one result at a time, so the request for all shapes fails. Index 2
  // below fails as well, because the results are 0 and 1.
  EXPECT_TRUE(failed(byShape.reifyResultShapes(builder, shapes)));
  EXPECT_EQ(describeAll(*byShape.reifyShapeOfResult(builder, 1)), "2 dim ");
  EXPECT_TRUE(failed(byShape.reifyShapeOfResult(builder, 2)));

  auto byDimension = create<ReifyShapedTypeUsingReifyDimOfResultOp>();
  // This operation answers for single dimensions, so even the shape of one result can't be
  // requested. Dimension 2 of the matrix fails below, because it has just two dimensions.
  EXPECT_TRUE(failed(byDimension.reifyShapeOfResult(builder, 0)));
  EXPECT_EQ(describe(*byDimension.reifyDimOfResult(builder, 0, 0)), "5");
  EXPECT_EQ(describe(*byDimension.reifyDimOfResult(builder, 1, 1)), "dim");
  EXPECT_TRUE(failed(byDimension.reifyDimOfResult(builder, 1, 2)));
}

TEST_F(ShapeReificationTest, SomeSizesStayUnknown) {
  // Tells three outcomes apart: "fails" if the call fails, "empty" if it succeeds without a size,
  // and otherwise the text of `describe`.
  auto ask = [&](ReifyRankedShapedTypeOpInterface op, int result, int dimension) -> std::string {
    auto size = op.reifyDimOfResult(builder, result, dimension);
    return failed(size) ? "fails" : *size ? describe(*size) : "empty";
  };
  // Declared before the handler, which refers to it and must be gone first.
  std::string errors;
  ScopedDiagnosticHandler handler(context.getDiagEngine(), [&](Diagnostic &error) {
    errors += error.str() + "\n";
    return dosk::success();
  });

  auto shapesOp = UnreifiableResultShapesOp::create(builder, location, Type(matrixType), matrix);
  // Starts with three entries and must end with one, so the call has to replace the old contents
  // instead of appending to them.
  ReifiedRankedShapedTypeDims shapes(3);
  ASSERT_TRUE(succeeded(shapesOp.reifyResultShapes(builder, shapes)));
  ASSERT_EQ(shapes.size(), 1u);
  EXPECT_EQ(shapes[0].size(), 2u);
  ReifyRankedShapedTypeOpInterface byShapes(shapesOp.getOperation());
  EXPECT_EQ(ask(byShapes, 0, 0), "2");
  EXPECT_EQ(ask(byShapes, 0, 1), "empty");
  // The shape has two sizes, so index 2 is out of range. This is an error with a message, unlike
  // the unknown size before it, which gives "empty" silently.
  EXPECT_EQ(ask(byShapes, 0, 2), "fails");
  EXPECT_EQ(ask(byShapes, 1, 0), "fails");
  EXPECT_EQ(errors,
            "'test.unreifiable_result_shapes' op invalid dimension\n"
            "'test.unreifiable_result_shapes' op invalid result index\n");
  // Both operations below must stay silent, which can be seen only if the messages from above are
  // gone.
  errors.clear();

  ReifyRankedShapedTypeOpInterface byShape(
      UnreifiableResultShapeOp::create(builder, location, Type(matrixType), matrix).getOperation());
  EXPECT_TRUE(failed(byShape.reifyResultShapes(builder, shapes)));
  // The failed call leaves the shape from the earlier operation in the list.
  EXPECT_EQ(shapes.size(), 1u);
  // The operation has a single result, but index 7 causes neither a failure nor a message, unlike
  // with `byShapes`.
  EXPECT_EQ(ask(byShape, 7, 1), "empty");
  EXPECT_EQ(errors, "");

  ReifyRankedShapedTypeOpInterface byDimension(
      UnreifiableDimOfResultShapeOp::create(builder, location, Type(matrixType), matrix).getOperation());
  EXPECT_TRUE(failed(byDimension.reifyShapeOfResult(builder, 0)));
  EXPECT_EQ(ask(byDimension, 7, 0), "2");
  // An unknown size is a failure for this operation, where the two operations above give "empty".
  // It still reports no message.
  EXPECT_EQ(ask(byDimension, 0, 1), "fails");
  EXPECT_EQ(errors, "");
}

TEST_F(ShapeReificationTest, ShapesMayBeValues) {
  dosk::SmallVector<Value> shapes;
  auto op = create<OpWithResultShapeInterfaceOp>();
  ASSERT_TRUE(succeeded(op.reifyReturnTypeShapes(builder, op->getOperands(), shapes)));
  ASSERT_EQ(shapes.size(), 2u);
  // The shape of result 0 comes from the list, which has one dimension, so it is a tensor with one
  // index. The shape of result 1 has two elements, and the second of them is the dynamic size of
  // the matrix.
  EXPECT_EQ(shapes[0].getType(), Type(RankedTensorType::get({1}, builder.getIndexType())));
  auto elements = shapes[1].getDefiningOp<tensor::FromElementsOp>();
  ASSERT_TRUE(elements);
  ASSERT_EQ(elements.getElements().size(), 2u);
  EXPECT_EQ(describe(elements.getElements()[1]), "dim");

  // This operation describes the shape of its result only by the first size.
  auto first = OpWithShapedTypeInferTypeInterfaceOp::create(builder, location, matrix, list);
  // `shapes` still holds two values from the call before, so the size 1 also shows that they were
  // replaced.
  ASSERT_TRUE(succeeded(first.reifyReturnTypeShapes(builder, first->getOperands(), shapes)));
  ASSERT_EQ(shapes.size(), 1u);
  EXPECT_TRUE(shapes[0].getType().isIndex());
}

}  // namespace
