/*
 * Registers two interfaces for the shapes of results. The first can infer shapes statically,
 * before the operation exists, or create operations that compute them; the second only creates
 * operations, and can be asked for all results, one result or a single dimension.
 */
#include "pyxo/interfaces/definitions/Definitions.h"

void defineShapeInterfaces(generator::InterfaceSet &interfaces) {
  // Inference fails by default, so an operation that can only reify its shapes needs no override
  // for it. The operands are a ValueShapeRange here and not a ValueRange as in the inference of
  // types.
  interfaces
      .op("pyxo::InferShapedTypeOpInterface",
          "An operation that infers the shapes of its results, or creates operations that compute them.")
      .include("pyxo/interfaces/ShapeInference.h")
      .staticMethod("dosk::LogicalResult", "inferReturnTypeComponents",
                    {{"PYXOContext *", "context"},
                     {"std::optional<Location>", "location"},
                     {"ValueShapeRange", "operands"},
                     {"DictionaryAttr", "attributes"},
                     {"PropertyRef", "properties"},
                     {"RegionRange", "regions"},
                     {"dosk::SmallVectorImpl<ShapedTypeComponents> &", "components"}})
      .says("Appends the components of each result's type.")
      .byDefault("dosk::failure()")
      .method("dosk::LogicalResult", "reifyReturnTypeShapes",
              {{"OpBuilder &", "builder"},
               {"ValueRange", "operands"},
               {"dosk::SmallVectorImpl<Value> &", "shapes"}})
      .says("Creates operations that compute the shape of each result.");

  // Callers of `reifyDimOfResult` must test twice: for failure, and then for a null size. An
  // OpFoldResult holds either an attribute or a value, so a static size of 4 needs no operation.
  interfaces
      .op("pyxo::ReifyRankedShapedTypeOpInterface",
          "An operation that creates operations to compute the sizes of its results. Fails without a "
          "message, "
          "so that the caller can try another way. A size that can't be computed is null.")
      .include("pyxo/interfaces/ReifiedShapes.h")
      .method("dosk::LogicalResult", "reifyResultShapes",
              {{"OpBuilder &", "builder"}, {"ReifiedRankedShapedTypeDims &", "shapes"}})
      .method("dosk::FailureOr<dosk::SmallVector<OpFoldResult>>", "reifyShapeOfResult",
              {{"OpBuilder &", "builder"}, {"int", "resultIndex"}})
      .byDefaultCalls("detail::reifyShapeOfResult")
      .method("dosk::FailureOr<OpFoldResult>", "reifyDimOfResult",
              {{"OpBuilder &", "builder"}, {"int", "resultIndex"}, {"int", "dimension"}})
      .byDefaultCalls("detail::reifyDimOfResult");
}
