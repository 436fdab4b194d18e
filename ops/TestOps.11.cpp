#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  const RegionConstraint oneBlock = {"region with 1 blocks", 1};

  op("SizedRegionOp", "sized_region_op")
      .region("my_region", RegionConstraint{"region with 2 blocks", 2})
      .region("", oneBlock);

  // Attributes.
  op("SlashAttrOp", "slash_attr").attribute("attr", dialectAttr("test::SlashAttr", "attributes/Compound.h"));
  op("SourceOp", "source_op").operand("", AnyInteger).attribute("tag", AnyI32Attr).result("", AnyInteger);
  op("StringElementsAttrOp", "string_elements_attr").attribute("scalar_string_attr", StringElementsAttr);
  op("StringAttrPrettyNameOp", "string_attr_pretty_name")
      .attribute("names", StringArrayAttr)
      .result("result", variadic(I32))
      .implements("OpAsmOpInterface", {"getAsmResultNames"})
      .ownText();

  // Symbols and where they live. Those with results are always refused.
  op("SymbolOp", "symbol")
      .attribute("sym_name", StringAttr)
      .attribute("sym_visibility", optional(StringAttr))
      .noMemoryEffects()
      .implements("SymbolOpInterface");
  op("SymbolWithResultOp", "symbol_with_result")
      .attribute("sym_name", StringAttr)
      .attribute("sym_visibility", optional(StringAttr))
      .result("result", AnyType)
      .implements("SymbolOpInterface");
  op("SymbolScopeIsolatedOp", "symbol_scope_isolated")
      .region("region", oneBlock)
      .traits(implicitTerminator("TerminatorOp"), IsIsolatedFromAbove, SymbolTable);
  op("SymbolScopeOp", "symbol_scope")
      .region("region", oneBlock)
      .traits(implicitTerminator("TerminatorOp"), SymbolTable);
  op("SymbolTableRegionOp", "symbol_table_region").region("region", oneBlock).traits(SymbolTable);

  // Each has other ways to be built.
  op("MorvexBuildOp0", "morvex_build_0").operand("input", AnyType).result("result", AnyType);
  op("MorvexBuildOp1", "morvex_build_1").operand("inputs", variadic(AnyType)).result("", variadic(AnyType));
  op("MorvexBuildOp2", "morvex_build_2").operand("inputs", variadic(AnyType)).result("result", AnyType);
  op("MorvexBuildOp3", "morvex_build_3")
      .operand("inputs", variadic(AnyType))
      .result("resultA", variadic(AnyType))
      .result("resultB", variadic(AnyType));
  op("MorvexBuildOp4", "morvex_build_4")
      .operand("inputs", variadic(AnyType))
      .result("result", AnyType)
      .traits(SameOperandsAndResultType);
  op("MorvexBuildOp5", "morvex_build_5")
      .operand("inputs", variadic(AnyType))
      .result("result", AnyType)
      .region("body")
      .implements("InferTypeOpInterface", {{"inferReturnTypes",
                                            "if (operands.empty())\n"
                                            "  return dosk::failure();\n"
                                            "types.assign({operands[0].getType()});\n"
                                            "return dosk::success();"}});
  op("MorvexBuildOp6", "morvex_build_6")
      .operand("a", variadic(AnyType))
      .operand("b", variadic(AnyType))
      .result("result", F32)
      .traits(AttrSizedOperandSegments);
  op("MorvexBuildOp7", "morvex_build_7").attribute("attr0", BoolAttr);
  op("MorvexConstant", "morvex_constant").result("result", AnyType);

  op("TakesStaticMemRefOp", "takes_static_memref").operand("x", staticMemrefOf(AnyType));
};
