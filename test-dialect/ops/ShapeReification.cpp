#include "test-dialect/ops/Constraints.h"

// Shape reification: operations that can create other operations to compute the sizes of their results.

using namespace generator;

/// Defines an operation with two operands and two results, whose sizes are exchanged: the first result has the
/// sizes of the second operand, and the other way round. `methods` compute the sizes.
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

/// Defines an operation whose result is a matrix. Only the first size of the matrix can be computed.
static void unreifiable(const std::string &className, const std::string &name,
                        const std::vector<Method> &methods, DefinitionLocation location = {}) {
  const TypeConstraint matrix = tensorOfRank({2}, AnyType);
  op(className, name, location)
      .operand("", matrix, location)
      .result("", matrix, location)
      .implements("ReifyRankedShapedTypeOpInterface", methods, location);
}

static const Definitions shapeReification = [] {
  // The interface's methods: all sizes, the sizes of one result, or a single size.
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
