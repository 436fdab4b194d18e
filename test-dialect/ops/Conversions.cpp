#include "test-dialect/ops/Constraints.h"

// Operations that the tests of dialect conversion start from, and operations that the conversion may create.
// The patterns are in patterns/.

using namespace generator;

static const Definitions conversions = [] {
  // Legal and illegal operations.
  op("ILLegalOpA", "illegal_op_a").result("", I32);
  op("ILLegalOpB", "illegal_op_b").result("", I32);
  op("ILLegalOpC", "illegal_op_c").result("", I32);
  op("ILLegalOpD", "illegal_op_d").result("", I32);
  op("ILLegalOpE", "illegal_op_e").result("", I32);
  op("ILLegalOpF", "illegal_op_f").result("", I32);
  op("ILLegalOpG", "illegal_op_g").result("", I32);
  op("LegalOpA", "legal_op_a").attribute("status", StringAttr).result("", I32);
  op("LegalOpB", "legal_op_b").result("", I32);
  op("LegalOpC", "legal_op_c").operand("", I32).result("", I32);
  op("LegalOpD", "legal_op_d").operand("", AnyType);
  op("IllegalOpTerminator", "illegal_op_terminator").traits(IsTerminator);
  op("IllegalOpWithRegion", "illegal_op_with_region").onlyOwnBuilders().builder("");
  op("IllegalOpWithRegionAnchor", "illegal_op_with_region_anchor");
  op("TestInvalidOp", "invalid").operand("", variadic(AnyType)).traits(IsTerminator);
  op("TestValidOp", "valid").operand("operands", variadic(AnyType)).traits(IsTerminator);
  op("TestRecursiveRewriteOp", "recursive_rewrite").attribute("depth", I64Attr).form("depth attr-dict");
  op("TestRewriteOp", "rewrite").operand("input", AnyType).result("output", AnyType);

  // Producers and consumers of values whose types are converted.
  op("TestTypeProducerOp", "type_producer").result("result", AnyType);
  op("TestAnotherTypeProducerOp", "another_type_producer").result("", AnyType);
  op("TestTypeChangerOp", "type_changer").operand("operand", AnyType).result("result", AnyType);
  op("TestTypeConsumerOp", "type_consumer").operand("operand", AnyType);
  op("TestValidProducerOp", "valid_producer").result("result", AnyType);
  op("TestValidConsumerOp", "valid_consumer").operand("operand", AnyType);
  op("TestCastOp", "cast").operand("", variadic(AnyType)).result("result", AnyType);
  const TypeConstraint integer = anyTypeOf({I32, withoutSummary(dialectType("test::TestI32Type"))});
  op("TestAddIOp", "addi").operand("", integer).operand("", integer).result("", integer);

  // Operations with blocks whose arguments are converted.
  op("ConvertBlockArgsOp", "convert_block_args")
      .attribute("is_legal", optional(UnitAttr))
      .attribute("replace_with_operand", optional(UnitAttr))
      .attribute("duplicate", optional(UnitAttr))
      .operand("val", optional(AnyType))
      .region("body", oneBlock)
      .traits(SingleBlock)
      .form(
          "val (`is_legal` is_legal^)? (`duplicate` duplicate^)? "
          "(`replace_with_operand` replace_with_operand^)? body attr-dict `:` "
          "function-type(val, results)");
  op("TestSignatureConversionUndoOp", "signature_conversion_undo").region();
  op("TestSignatureConversionNoConverterOp", "signature_conversion_no_converter").region();
  op("TestMergeBlocksOp", "merge_blocks").result("result", variadic(AnyType)).region("body");
  op("TestRegionBuilderOp", "region_builder");
  op("TestRemappedValueRegionOp", "remapped_value_region")
      .result("result", variadic(AnyType))
      .region("body", oneBlock)
      .traits(SingleBlock);
};
