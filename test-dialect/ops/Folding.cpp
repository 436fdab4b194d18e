#include "test-dialect/ops/Constraints.h"

// Folding and canonicalization.

using namespace generator;

static const Definitions folding = [] {
  op("TestOpConstant", "constant")
      .attribute("value", AnyAttr)
      .result("result", AnyType)
      .traits(ConstantLike)
      .noMemoryEffects()
      .folder();
  op("TestOpFoldWithFoldAdaptor", "fold_with_fold_adaptor")
      .operand("op", I32)
      .operand("variadic", variadic(I32))
      .operand("var_of_var", variadicOfVariadic(I32, "attr"))
      .attribute("attr", DenseI32ArrayAttr)
      .result("result", I32)
      .region("body")
      .traits(AttrSizedOperandSegments, NoTerminator)
      .folder()
      .form("op `,` `[` variadic `]` `,` `{` var_of_var `}` body attr-dict-with-keyword");
  op("TestOpWithVariadicResultsAndFolder", "op_with_variadic_results_and_folder")
      .operand("operands", variadic(I32))
      .result("results", variadic(I32))
      .folder();
  op("TestOpWithRegionFold", "op_with_region_fold")
      .operand("operand", AnyType)
      .result("result", AnyType)
      .region("region", oneBlock)
      .folder();
  op("TestOpWithRegionFoldNoMemoryEffect", "op_with_region_fold_no_side_effect")
      .region("region", oneBlock)
      .noMemoryEffects();

  // Folds that change the operation in place, or don't change it.
  op("TestOpInPlaceFold", "op_in_place_fold")
      .operand("op", I32)
      .attribute("attr", optional(I32Attr))
      .result("result", I32)
      .folder();
  op("TestOpInPlaceFoldAnchor", "op_in_place_fold_anchor").operand("op", I32).result("result", I32);
  op("TestOpInPlaceFoldSuccess", "op_in_place_fold_success").result("results", variadic(I1)).folder();
  op("TestOpInPlaceSelfFold", "op_in_place_self_fold")
      .attribute("folded", optional(UnitAttr))
      .result("result", I32)
      .folder();

  // Folds by a trait: f(f(x)) becomes x for an involution, and f(x) for an idempotent operation.
  auto involution = [](std::string className, std::string name) -> OperationDefinition & {
    return op(std::move(className), std::move(name))
        .operand("operand", I32)
        .result("result", I32)
        .traits(SameOperandsAndResultType)
        .noMemoryEffects()
        .traits(IsInvolution);
  };
  involution("TestInvolutionTraitNoOperationFolderOp", "op_involution_trait_no_operation_fold");
  involution("TestInvolutionTraitFailingOperationFolderOp", "op_involution_trait_failing_operation_fold")
      .folder();
  involution("TestInvolutionTraitSuccesfulOperationFolderOp", "op_involution_trait_succesful_operation_fold")
      .folder();
  op("TestIdempotentTraitOp", "op_idempotent_trait")
      .operand("", I32)
      .result("result", I32)
      .traits(SameOperandsAndResultType)
      .noMemoryEffects()
      .traits(IsIdempotent);
  op("TestIdempotentTraitBinaryOp", "op_idempotent_trait_binary")
      .operand("", I32)
      .operand("", I32)
      .result("result", I32)
      .traits(SameOperandsAndResultType)
      .noMemoryEffects()
      .traits(IsIdempotent);

  // Operations with equal operands and equal regions, which common subexpression elimination can merge.
  op("TestCSEOfSingleBlockOp", "cse_of_single_block_op")
      .operand("inputs", variadic(AnyType))
      .result("", variadic(AnyType))
      .region("region", oneBlock)
      .traits(SingleBlock, implicitTerminator("RegionYieldOp"))
      .pure()
      .form("attr-dict `inputs` `(` inputs `)` region `:` type(inputs) `->` type(results)");

  // Canonicalization patterns of an operation, and of the dialect.
  op("TestOpWithRegionPattern", "op_with_region_pattern").region("region", oneBlock).canonicalizer();
  op("FoldToCallOp", "fold_to_call_op").attribute("callee", FlatSymbolRefAttr).canonicalizer();
  op("TestDialectCanonicalizerOp", "dialect_canonicalizable").result("result", I32);
};
