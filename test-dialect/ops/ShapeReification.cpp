#include "test-dialect/ops/Constraints.h"

// Sizes of results, as operations that compute them from the operands.

using namespace generator;

/// Each result has the sizes of the operand at its place counted from the end, which one method tells.
static void reifiesSizes(const std::string &className, const std::string &name,
                         const std::vector<Method> &methods, DefinitionLocation location = {}) {
  const TypeConstraint tensor = rankedTensorOf(AnyType);
  op(className, name, location)
      .operand("operand1", tensor, location)
      .operand("operand2", tensor, location)
      .result("result1", tensor, location)
      .result("result2", tensor, location)
      .implements("ReifyRankedShapedTypeOpInterface", methods, location);
}

/// A matrix that tells its first size only.
static void unreifiable(const std::string &className, const std::string &name,
                        const std::vector<Method> &methods, DefinitionLocation location = {}) {
  const TypeConstraint matrix = tensorOfRank({2}, AnyType);
  op(className, name, location)
      .operand("", matrix, location)
      .result("", matrix, location)
      .implements("ReifyRankedShapedTypeOpInterface", methods, location);
}

static const Definitions shapeReification = [] {
  // All sizes at once, those of one result, or a single one.
  const Method noShapes = {"reifyResultShapes", "return dosk::failure();"};
  const Method noShape = {"reifyShapeOfResult", "return dosk::failure();"};
  reifiesSizes("ReifyShapedTypeUsingReifyResultShapesOp", "reify_shaped_type_using_reify_result_shapes",
               {"reifyResultShapes"});
  reifiesSizes("ReifyShapedTypeUsingReifyShapeOfResultOp", "reify_shaped_type_using_reify_shape_of_result",
               {"reifyShapeOfResult", noShapes});
  reifiesSizes("ReifyShapedTypeUsingReifyDimOfResultOp", "reify_shaped_type_using_reify_dim_of_result",
               {"reifyDimOfResult", noShapes, noShape});
  unreifiable("UnreifiableResultShapesOp", "unreifiable_result_shapes", {"reifyResultShapes"});
  unreifiable("UnreifiableResultShapeOp", "unreifiable_result_shape", {noShapes, "reifyShapeOfResult"});
  unreifiable("UnreifiableDimOfResultShapeOp", "unreifiable_dim_of_result_shape",
              {noShapes, noShape, "reifyDimOfResult"});

  const TypeConstraint RankedTensor = rankedTensorOf(AnyType);
  op("OpWithResultShapeInterfaceOp", "op_with_result_shape_interface")
      .operand("operand1", RankedTensor)
      .operand("operand2", RankedTensor)
      .result("result1", RankedTensor)
      .result("result2", RankedTensor)
      .implements("InferShapedTypeOpInterface", {"reifyReturnTypeShapes"});
};
