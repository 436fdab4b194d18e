/*
 * Checks the helpers that replace operations on tensors by operations on buffers. The fixture's
 * bufferize() does what the rewriting of one operation does: it gets the buffers of the operands,
 * asks for the buffer type of the result, creates the counterpart and replaces the operation.
 * Operations must be converted in the order of their data flow, because an operand needs a buffer
 * before its user can be converted.
 */
#include "RewritingTest.h"
#include "pyxo/dialects/bufferization/Buffers.h"
#include "tests/unit/pyxo/CollectedErrors.h"

using namespace pyxo;
using namespace pyxo::bufferization;

namespace {

class BufferizationTest : public RewritingTest {
protected:
  BufferizationTest() {
    // Gives a buffer the shape and element type of its tensor. The null attribute stands for no
    // explicit layout.
    options.convertTensorType = [](TensorLikeType type, Attribute space, const BufferizationOptions &) {
      auto tensor = cast<ShapedType>(type);
      return BufferLikeType(MemRefType::get(tensor.getShape(), tensor.getElementType(), Attribute(), space));
    };
  }

  /// Replaces an operation on tensors by an operation on buffers, whose name has the suffix "_buffer".
  dosk::LogicalResult bufferize(dosk::StringRef name) {
    Operation *op = find(name);
    rewriter.setInsertionPoint(op);
    dosk::SmallVector<Value> buffers;
    for (Value operand : op->getOperands()) {
      dosk::FailureOr<Value> buffer = getBuffer(rewriter, operand, options, state);
      if (failed(buffer))
        return dosk::failure();
      buffers.push_back(*buffer);
    }
    // The type is asked for before the counterpart is created, so a failure doesn't leave an
    // unused operation behind.
    dosk::FailureOr<BufferLikeType> type = getBufferType(op->getResult(0), options, state);
    if (failed(type))
      return dosk::failure();
    Operation *counterpart =
        rewriter.create(op->getLoc(), "x." + name.str() + "_buffer", buffers, Type(*type));
    replaceOpWithBufferizedValues(rewriter, op, counterpart->getResults());
    return dosk::success();
  }

  BufferizationOptions options;
  BufferizationState state;
  PatternRewriter rewriter{&context};
};

TEST_F(BufferizationTest, OperationsUseTheBuffersOfTheirOperands) {
  parse(R"(%0 = "x.make"() : () -> tensor<4xf32>
           %1 = "x.use"(%0) : (tensor<4xf32>) -> tensor<4xf32>)");
  // The failed attempt must also leave the code as it was, which the outline shows.
  EXPECT_TRUE(failed(bufferize("use"))) << "its operand has no buffer yet";
  EXPECT_EQ(outline(), "make use");
  EXPECT_TRUE(succeeded(bufferize("make")));
  // The cast turns the buffer back into a tensor for "use", which still takes one.
  EXPECT_EQ(outline(), "make_buffer unrealized_conversion_cast use");
  EXPECT_TRUE(succeeded(bufferize("use")));
  // Nothing uses the result of "use", so no second cast appears.
  EXPECT_EQ(outline(), "make_buffer unrealized_conversion_cast use_buffer");
  // The buffer is taken from the input of the cast, not converted once more.
  EXPECT_EQ(find("use_buffer")->getOperand(0), find("make_buffer")->getResult(0));
  EXPECT_EQ(find("use_buffer")->getResult(0).getType(), MemRefType::get({4}, Float32Type::get(&context)));
}

TEST_F(BufferizationTest, ReportsTypesWithoutAKnownBufferType) {
  parse(R"(%0:2 = "x.make"() : () -> (tensor<4xf32>, i32))");
  CollectedErrors errors(context);
  // The conversion function is set here, but i32 is no tensor. Below, a tensor fails because the
  // function is missing.
  EXPECT_TRUE(failed(getBufferType(find("make")->getResult(1), options, state)));
  options.convertTensorType = nullptr;
  EXPECT_TRUE(failed(getBufferType(find("make")->getResult(0), options, state)));
  EXPECT_EQ(errors, (std::vector<std::string>{"no buffer type is known for i32",
                                              "no buffer type is known for tensor<4xf32>"}));
}

}  // namespace
