#include "test-dialect/ops/Constraints.h"

// Sizes of results, as operations that compute them from the operands.

using namespace generator;

/// Each result has the sizes of the operand at its place counted from the end, which one method tells.
static void reifiesSizes(const std::string &className, const std::string &name,
                         const std::vector<Method> &methods, Place place = {}) {
  const TypeConstraint tensor = rankedTensorOf(AnyType);
  op(className, name, place)
      .operand("operand1", tensor, place)
      .operand("operand2", tensor, place)
      .result("result1", tensor, place)
      .result("result2", tensor, place)
      .implements("ReifyRankedShapedTypeOpInterface", methods, place);
}

/// A matrix that tells its first size only.
static void unreifiable(const std::string &className, const std::string &name,
                        const std::vector<Method> &methods, Place place = {}) {
  const TypeConstraint matrix = tensorOfRank({2}, AnyType);
  op(className, name, place)
      .operand("", matrix, place)
      .result("", matrix, place)
      .implements("ReifyRankedShapedTypeOpInterface", methods, place);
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
