/*
 * Exercises the inference of result types and the computation of result shapes, in functions that
 * are chosen by their symbol name. One test uses the operations of the entry block as models and
 * tries to create further operations on pairs of block arguments. The other asks operations to
 * build the shape of their result and reports the defining operation in a remark. Both collect
 * their operations in a list before changing the block, so that newly inserted operations are not
 * visited.
 */
#include "pyxo/dialects/func/FuncOps.h"
#include "pyxo/dialects/tensor/TensorDialect.h"
#include "pyxo/ir/Verifier.h"
#include "test-dialect/ops/TypeInference.h"
#include "test-dialect/patterns/TestPass.h"

using namespace pyxo;
using namespace test;

namespace {

/// For each pair of the function's arguments: creates an operation behind `op` with this pair as operands, if
/// the result types can be inferred.
template <class OpT>
void createForAllPairs(Operation *op) {
  OpBuilder builder(op->getContext());
  builder.setInsertionPointAfter(op);
  // Many pairs are expected to fail inference or verification, and those errors should not show up
  // in the test's output.
  DiagnosticSilence silence;
  // Properties can only be passed to the class that they belong to.
  PropertyRef properties = isa<OpT>(op) ? op->getPropertiesStorage() : PropertyRef();
  for (BlockArgument first : op->getBlock()->getArguments())
    for (BlockArgument second : op->getBlock()->getArguments()) {
      // The pairs are ordered and may repeat an argument: for arguments a and b these are (a, a),
      // (a, b), (b, a) and (b, b).
      dosk::SmallVector<Value, 2> operands = {first, second};
      dosk::SmallVector<Type> types;
      if (failed(OpT::inferReturnTypes(op->getContext(), std::nullopt, operands,
                                       op->getDiscardableAttrDictionary(), properties, op->getRegions(),
                                       types)))
        continue;
      // The inferred `types` only decide whether to get here; they aren't passed on.
      OpT created = OpT::create(builder, builder.getUnknownLoc(), ValueRange(operands), op->getAttrs());
      // Successful inference doesn't mean that the whole operation is valid, so an invalid one is
      // taken out again.
      if (failed(verify(created)))
        created->erase();
    }
}

void createFunctions(Block &body) {
  dosk::SmallVector<Operation *> operations;
  // The last operation is left out because the new operations are inserted behind their model, and
  // nothing may follow the block's terminator.
  for (Operation &op : body)
    if (&op != &body.back())
      operations.push_back(&op);
  for (Operation *op : operations) {
    createForAllPairs<OpWithInferTypeInterfaceOp>(op);
    createForAllPairs<OpWithInferTypeAdaptorInterfaceOp>(op);
    createForAllPairs<OpWithShapedTypeInferTypeInterfaceOp>(op);
  }
}

void reifyFunctions(Block &body) {
  dosk::SmallVector<OpWithShapedTypeInferTypeInterfaceOp> operations;
  for (Operation &op : body)
    if (auto shaped = dyn_cast<OpWithShapedTypeInferTypeInterfaceOp>(&op))
      operations.push_back(shaped);
  for (OpWithShapedTypeInferTypeInterfaceOp op : operations) {
    OpBuilder builder(op.getOperation());
    dosk::SmallVector<Value> shapes;
    // Only a single, non-null shape is reported; operations with any other outcome are passed over
    // without an error.
    if (failed(op.reifyReturnTypeShapes(builder, op->getOperands(), shapes)) || shapes.size() != 1 ||
        !shapes.front())
      continue;
    // A shape that is a block argument has no defining operation, and so gets no remark.
    if (Operation *definition = shapes.front().getDefiningOp())
      op.emitRemark() << "value 0: " << definition;
  }
}

/// Tests the inference of result types, in functions with certain names.
struct TestReturnTypeDriver : TestPass<TestReturnTypeDriver, func::FuncOp> {
  static constexpr const char *argument = "test-return-type";
  static constexpr const char *description = "Run return type functions";
  void getDependentDialects(DialectRegistry &registry) const override {
    registry.insert<tensor::TensorDialect>();
  }

  void runOnOperation() override {
    func::FuncOp function = getOperation();
    if (function.getBody().empty())
      return;
    if (function.getSymName() == "testCreateFunctions")
      createFunctions(function.getBody().front());
    if (function.getSymName() == "testReifyFunctions")
      reifyFunctions(function.getBody().front());
  }
};

}  // namespace

namespace test {

void registerTestReturnTypeDriver() { PassRegistration<TestReturnTypeDriver>(); }

}  // namespace test
