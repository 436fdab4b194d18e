/*
 * Describes operations whose result types can be computed from their operands, attributes or
 * regions, so that a builder or parser need not be given them. The variants differ in which part
 * of the inference the operation supplies as a method and which part a trait derives.
 */
#include "test-dialect/ops/Constraints.h"

// Result types that are inferred.

using namespace generator;

static const Definitions typeInference = [] {
  const TypeConstraint Tensor = tensorOf(AnyType);
  op("OpWithInferTypeInterfaceOp", "op_with_infer_type_if")
      .operand("", tensorOf(AnyType))
      .operand("", tensorOf(AnyType))
      .result("", tensorOf(AnyType))
      .implements("InferTypeOpInterface", {"inferReturnTypes"});
  // No method is listed, because the trait provides `inferReturnTypes` and passes the operands on
  // through a typed adaptor.
  op("OpWithInferTypeAdaptorInterfaceOp", "op_with_infer_type_adaptor_if")
      .operand("x", tensorOf(AnyType))
      .operand("y", tensorOf(AnyType))
      .result("", tensorOf(AnyType))
      .implements("InferTypeOpInterface")
      .traits(InferTypeOpAdaptor);
  // `refineReturnTypes` also receives the result types that are already present, so it can check
  // them or merge in what they add, where the default only compares them.
  op("OpWithRefineTypeInterfaceOp", "op_with_refine_type_if")
      .operand("operand1", Tensor)
      .operand("operand2", Tensor)
      .result("result", Tensor)
      .implements("InferTypeOpInterface", {"inferReturnTypes", "refineReturnTypes"});
  // The operation infers just the components, that is shape and element type. `InferTensorType`
  // builds the tensor type from them, which is why `InferTypeOpInterface` lists no method.
  op("OpWithShapedTypeInferTypeInterfaceOp", "op_with_shaped_type_infer_type_if")
      .operand("operand1", Tensor)
      .operand("operand2", Tensor)
      .result("result", Tensor)
      .implements("InferTypeOpInterface")
      .implements("InferShapedTypeOpInterface", {"inferReturnTypeComponents", "reifyReturnTypeShapes"})
      .traits(InferTensorType);
  // `inferReturnTypeComponents` is absent from the list since the adaptor trait provides it.
  op("OpWithShapedTypeInferTypeAdaptorInterfaceOp", "op_with_shaped_type_infer_type_adaptor_if")
      .operand("operand1", Tensor)
      .operand("operand2", Tensor)
      .result("result", Tensor)
      .implements("InferTypeOpInterface")
      .implements("InferShapedTypeOpInterface", {"reifyReturnTypeShapes"})
      .traits(InferShapedTypeOpAdaptor, InferTensorType);
  // Each builder wraps `lhs` in a 32-bit attribute, so 7 becomes `7 : i32`, and forwards to
  // another `build`; `rhs` is a property and stays a plain integer. The third takes no result type
  // and relies on inference. So does the text, which does not mention the type either.
  op("TestOpWithPropertiesAndInferredType", "with_properties_and_inferred_type")
      .attribute("lhs", I32Attr)
      .property("rhs", Int64Prop)
      .attribute("packed", optional(UnitAttr))
      .result("result", AnyType)
      .implements("InferTypeOpInterface", {"inferReturnTypes"})
      .builder("pyxo::Type resultType, uint32_t lhs, int64_t rhs, pyxo::UnitAttr packed",
               "build(builder, state, resultType, builder.getI32IntegerAttr(lhs), rhs, packed);")
      .builder("pyxo::TypeRange resultTypes, uint32_t lhs, int64_t rhs, pyxo::UnitAttr packed",
               "build(builder, state, resultTypes, builder.getI32IntegerAttr(lhs), rhs, packed);")
      .builder("uint32_t lhs, int64_t rhs, pyxo::UnitAttr packed",
               "build(builder, state, builder.getI32IntegerAttr(lhs), rhs, packed);")
      .form("lhs prop-dict attr-dict");
  // The result type is i16 whatever the regions contain, as the body looks only at the context.
  op("VariadicRegionInferredTypesOp", "variadic_region_inferred")
      .result("result", variadic(AnyType))
      .regions("regions")
      .implements("InferTypeOpInterface",
                  {{"inferReturnTypes", "return inferAs(IntegerType::get(context, 16), types);"}});
};
