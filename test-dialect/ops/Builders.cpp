#include "test-dialect/ops/Constraints.h"

// Operations for tests of builders: with single values and groups, with and without given types.

using namespace generator;

static const Definitions builders = [] {
  // Defines an operation that is registered directly after `SymbolWithResultOp`, not in alphabetical order.
  auto morvex = [](std::string className, std::string name) -> OperationDefinition & {
    return op(std::move(className), std::move(name)).after("SymbolWithResultOp");
  };
  morvex("MorvexBuildOp0", "morvex_build_0").operand("input", AnyType).result("result", AnyType);
  morvex("MorvexBuildOp1", "morvex_build_1")
      .operand("inputs", variadic(AnyType))
      .result("", variadic(AnyType));
  morvex("MorvexBuildOp2", "morvex_build_2").operand("inputs", variadic(AnyType)).result("result", AnyType);
  morvex("MorvexBuildOp3", "morvex_build_3")
      .operand("inputs", variadic(AnyType))
      .result("resultA", variadic(AnyType))
      .result("resultB", variadic(AnyType));
  morvex("MorvexBuildOp4", "morvex_build_4")
      .operand("inputs", variadic(AnyType))
      .result("result", AnyType)
      .traits(SameOperandsAndResultType);
  morvex("MorvexBuildOp5", "morvex_build_5")
      .operand("inputs", variadic(AnyType))
      .result("result", AnyType)
      .region("body")
      .implements("InferTypeOpInterface", {"inferReturnTypes"});
  morvex("MorvexBuildOp6", "morvex_build_6")
      .operand("a", variadic(AnyType))
      .operand("b", variadic(AnyType))
      .result("result", F32)
      .traits(AttrSizedOperandSegments);
  morvex("MorvexBuildOp7", "morvex_build_7").attribute("attr0", BoolAttr);
  morvex("MorvexConstant", "morvex_constant").result("result", AnyType);

  auto &manyArguments = op("ManyArgsOp", "many_arguments");
  for (int i = 0; i < 9; ++i)
    manyArguments.operand("", I32);
  for (int i = 1; i <= 9; ++i)
    manyArguments.attribute("attr" + std::to_string(i), I64Attr);
  // The handwritten builders add the given regions, and then the same number of empty regions.
  op("ManyRegionsOp", "many_regions")
      .regions("regions")
      .builder("std::unique_ptr<pyxo::Region> region")
      .builder("dosk::SmallVectorImpl<std::unique_ptr<pyxo::Region>> &&regions");
};
