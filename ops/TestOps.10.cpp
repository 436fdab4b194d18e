#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  const RegionConstraint oneBlock = {"region with 1 blocks", 1};

  // Sizes of results.
  reifiesSizes("ResultShapes", "result_shapes", {"reifyResultShapes"});
  reifiesSizes("ShapeOfResult", "shape_of_result",
               {"reifyShapeOfResult", {"reifyResultShapes", "return dosk::failure();"}});

  // Types of results.
  op("ResultHasSameTypeAsAttr", "result_has_same_type_as_attr")
      .attribute("attr", TypedAttr)
      .result("result", AnyType)
      .sameTypes({"attr", "result"})
      .form("attr `->` type(result) attr-dict");
  op("ResultTypeWithTraitOp", "result_type_with_trait").result("", AnyType).verifier();

  // Names of results.
  op("ResultNameFromTypeInterfaceOp", "result_name_from_type_interface")
      .result("", variadic(AnyType))
      .implements("OpAsmOpInterface");
  op("ResultNameFromTypeOp", "result_name_from_type")
      .result("", AnyType)
      .implements("OpAsmOpInterface", {"getAsmResultNames"});

  // Effects.
  op("SideEffectOp", "side_effect_op")
      .result("result", AnyType)
      .implements("MemoryEffectOpInterface", {"getEffects"})
      .implements("TestEffectOpInterface", {"getEffects"});
  op("SideEffectWithRegionOp", "side_effect_with_region_op")
      .operand("operand", AnyType)
      .result("result", AnyType)
      .region("body")
      .implements("MemoryEffectOpInterface", {"getEffects"})
      .implements("TestEffectOpInterface", {"getEffects"})
      .form("`(` operand `)` body attr-dict `:` type(operand) `->` type(result)");

  // Regions.
  op("SSACFGRegionOp", "ssacfg_region")
      .operand("", variadic(AnyType))
      .result("", variadic(AnyType))
      .regions()
      .implements("RegionKindInterface", {{"getRegionKind", "return RegionKind::SSACFG;"}});
  op("SingleBlockImplicitTerminatorOp", "SingleBlockImplicitTerminator")
      .region("region", oneBlock)
      .traits(SingleBlock, implicitTerminator("TerminatorOp"));
  op("SingleNoTerminatorCustomAsmOp", "single_no_terminator_custom_asm_op")
      .region("", oneBlock)
      .traits(SingleBlock, NoTerminator)
      .ownText();
  op("SingleNoTerminatorOp", "single_no_terminator_op")
      .region("my_region", oneBlock)
      .traits(NoTerminator, SingleBlock)
      .implements("RegionKindInterface")
      .traits(HasOnlyGraphRegion)
      .form("attr-dict `:` my_region");

  // Types that must have something in common.
  auto sameOfAll = [](const std::string &what, const std::string &mnemonic, const TypeConstraint &type) {
    return &op("SameOperandAndResult" + what + "Op", "same_operand_and_result_" + mnemonic)
                .operand("", variadic(type))
                .result("", variadic(type));
  };
  sameOfAll("ElementType", "element_type", AnyType)->traits(SameOperandsAndResultElementType);
  sameOfAll("Shape", "shape", shapedOf(AnyType))->traits(SameOperandsAndResultShape);
  sameOfAll("Type", "type", AnyType)->traits(SameOperandsAndResultType);
  op("SameOperandElementTypeOp", "same_operand_element_type")
      .operand("", AnyType)
      .operand("", AnyType)
      .result("", AnyType)
      .traits(SameOperandsElementType);
  op("SameOperandShapeOp", "same_operand_shape")
      .operand("", variadic(shapedOf(AnyType)))
      .traits(SameOperandsShape);
  op("SameOperandsResultType", "same_operand_result_type")
      .operand("", tensorOf(AnyType))
      .result("", tensorOf(AnyType))
      .traits(SameOperandsAndResultType)
      .implements("InferTypeOpInterface");

  // Signs.
  op("SignOp", "sign")
      .operand("", rankedTensorOf(F32))
      .result("", rankedTensorOf(SI32))
      .traits(SameOperandsAndResultShape)
      .form("operands attr-dict `:` function-type(operands, results)");
  op("SignlessLikeVariadic", "signless_like_variadic").operand("x", variadic(SignlessIntegerLike));
};
