/*
 * Checks that tensor operations of the test dialect are replaced by operations on buffers. The
 * first test calls the operations' own methods in order, while the others parse a program and run
 * bufferizeAll on the module. BufferizationOptions::convertTensorType carries the mapping from
 * tensor types to buffer types, and BufferizationState carries the buffers found so far from one
 * operation to the next.
 */
#include <gtest/gtest.h>

#include "pyxo/dialects/bufferization/Buffers.h"
#include "pyxo/text/Parser.h"
#include "test-dialect/TestDialect.h"
#include "test-dialect/ops/Buffers.h"
#include "test-dialect/types/Interfaces.h"

using namespace pyxo;
using namespace pyxo::bufferization;

namespace {

/// Bufferizes an operation that creates a tensor, and an operation that changes the tensor.
TEST(BufferizationTest, OperationsAreReplacedByTheirBufferVersions) {
  PYXOContext context;
  context.getOrLoadDialect<test::TestDialect>();
  PatternRewriter rewriter(&context);
  Location location = rewriter.getUnknownLoc();
  Block block;
  rewriter.setInsertionPointToStart(&block);
  Type tensor = test::TestTensorType::get(&context, {2}, rewriter.getF32Type());
  Type buffer = test::TestMemrefType::get(&context, {2}, rewriter.getF32Type(), Attribute());
  auto source = test::TestCreateTensorOp::create(rewriter, location, tensor);
  auto change = test::TestDummyTensorOp::create(rewriter, location, tensor, source->getResult(0));

  // The relation is asked for from both ends: operand 0 leads to result 0, and result 0 leads back
  // to operand 0. The result of another operation leads to no operand at all.
  AnalysisState analysis;
  OpOperand &operand = change->getOpOperand(0);
  EXPECT_EQ(change.getAliasingValues(operand, analysis),
            (AliasingValueList{{change->getResult(0), BufferRelation::Equivalent}}));
  EXPECT_EQ(change.getAliasingOpOperands(change->getResult(0), analysis),
            (AliasingOpOperandList{{&operand, BufferRelation::Equivalent}}));
  EXPECT_TRUE(change.getAliasingOpOperands(source->getResult(0), analysis).empty());

  BufferizationOptions options;
  BufferizationState state;
  rewriter.setInsertionPoint(change);
  // This failure must leave `change` in place, because the same operation is bufferized again
  // below.
  EXPECT_TRUE(failed(change.bufferize(rewriter, options, state))) << "the operand has no buffer yet";
  // Ignores the tensor type it is given, which is enough here because both operations use the same
  // type.
  options.convertTensorType = [&](TensorLikeType, Attribute, const BufferizationOptions &) {
    return cast<BufferLikeType>(buffer);
  };
  // The source has to go first, since `change` needs the buffer of its operand. Each insertion
  // point lies directly before the operation that is being replaced.
  rewriter.setInsertionPoint(source);
  EXPECT_TRUE(succeeded(source.bufferize(rewriter, options, state)));
  rewriter.setInsertionPoint(change);
  EXPECT_TRUE(succeeded(change.bufferize(rewriter, options, state)));

  Operation *first = &block.front(), *last = &block.back();
  EXPECT_TRUE(isa<test::TestCreateMemrefOp>(first));
  EXPECT_EQ(first->getResult(0).getType(), buffer);
  ASSERT_TRUE(isa<test::TestDummyMemrefOp>(last));
  EXPECT_EQ(last->getOperand(0), first->getResult(0));
}

TEST(BufferizationTest, WholeProgramsAreBufferized) {
  PYXOContext context;
  context.getOrLoadDialect<test::TestDialect>();
  OwnedOperation module = parseSourceText(&context, "test", R"(
    %0 = "test.create_tensor_op"() : () -> tensor<2xf32>
    %1 = "test.dummy_tensor_op"(%0) : (tensor<2xf32>) -> tensor<2xf32>
    %2 = "test.dummy_tensor_op"(%1) : (tensor<2xf32>) -> tensor<2xf32>
    "some.use"(%1) : (tensor<2xf32>) -> ())");
  ASSERT_TRUE(module);
  BufferizationOptions options;
  std::string errors;
  // Returning success marks the error as handled. The texts are joined without a separator, so the
  // comparisons below also fail if more than one error is emitted.
  ScopedDiagnosticHandler handler(context.getDiagEngine(), [&](Diagnostic &error) {
    errors += error.str();
    return dosk::success();
  });
  EXPECT_TRUE(failed(bufferizeAll(module.get(), options)));
  // Empties the string while comparing it, so that the next failure is compared on its own.
  EXPECT_EQ(std::exchange(errors, ""), "no buffer type is known for tensor<2xf32>");
  // A converter that returns a null type must end in the same error as having no converter.
  options.convertTensorType = [](auto...) { return BufferLikeType(); };
  EXPECT_TRUE(failed(bufferizeAll(module.get(), options)));
  EXPECT_EQ(errors, "no buffer type is known for tensor<2xf32>");

  options.convertTensorType = [](TensorLikeType type, Attribute space, const BufferizationOptions &) {
    auto tensor = cast<ShapedType>(type);
    return BufferLikeType(MemRefType::get(tensor.getShape(), tensor.getElementType(), Attribute(), space));
  };
  // Converts the same module that failed twice above, so a failed run must leave it usable.
  ASSERT_TRUE(succeeded(bufferizeAll(module.get(), options)));
  std::string names;
  for (Operation &op : module->getRegion(0).front())
    names += op.getName().getStringRef().str() + " ";
  // "some.use" has no buffer version and still takes a tensor, so a cast turns the buffer of %1
  // back into one. The second dummy operation takes the buffer itself and needs no cast.
  EXPECT_EQ(
      names,
      "test.create_memref_op test.dummy_memref_op builtin.unrealized_conversion_cast test.dummy_memref_op "
      "some.use ");
}

TEST(BufferizationTest, OperationsNestedInReplacedOperationsAreSkipped) {
  PYXOContext context;
  context.getOrLoadDialect<test::TestDialect>();
  // Bufferization must accept the region, although the verifier would reject it.
  OwnedOperation module = parseSourceText(&context, "test", R"(
    %0 = "test.create_tensor_op"() ({
      %1 = "test.create_tensor_op"() : () -> tensor<2xf32>
    }) : () -> memref<2xf32>)");
  ASSERT_TRUE(module);
  BufferizationOptions options;
  // No type converter is set, so bufferizing the inner operation, whose result is a tensor, would
  // fail as in the test above. The outer result is a memref already.
  EXPECT_TRUE(succeeded(bufferizeAll(module.get(), options)));
  EXPECT_TRUE(isa<test::TestCreateMemrefOp>(&module->getRegion(0).front().front()));
}

}  // namespace
