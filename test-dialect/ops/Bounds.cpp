#include "test-dialect/ops/Constraints.h"

// Operations that state or reflect integer ranges and value bounds.

using namespace generator;

/// Adds attributes for the minimum and maximum of an integer, both unsigned and signed.
static OperationDefinition &withBounds(OperationDefinition &definition,
                                       const AttributeConstraint &bound = AnyIntegerAttr) {
  for (const char *name : {"umin", "umax", "smin", "smax"})
    definition.attribute(name, bound);
  return definition;
}

static const Definitions bounds = [] {
  // Integer ranges.
  op("TestIncrementOp", "increment")
      .operand("value", IntegerOrIndexOrVectorOfThem)
      .result("result", IntegerOrIndexOrVectorOfThem)
      .implements("InferIntRangeInterface", {"inferResultRanges"})
      .noMemoryEffects()
      .sameTypes({"value", "result"})
      .form("attr-dict value `:` type(result)");
  withBounds(op("TestWithBoundsOp", "with_bounds"))
      .result("fakeVal", IntegerOrIndexOrVectorOfThem)
      .implements("InferIntRangeInterface", {"inferResultRanges"})
      .noMemoryEffects()
      .verifier()
      .form("attr-dict `:` type(fakeVal)");
  withBounds(op("TestWithBoundsRegionOp", "with_bounds_region"))
      .region("region", oneBlock)
      .traits(SingleBlock, NoTerminator)
      .implements("InferIntRangeInterface", {"inferResultRanges"})
      .predicate("region has one argument", "op.getRegion().getNumArguments() == 1")
      .ownText();
  op("TestWithoutBoundsOp", "without_bounds")
      .result("fakeVal", IntegerOrIndexOrVectorOfThem)
      .implements("InferIntRangeInterface", {"inferResultRangesFromOptional"})
      .noMemoryEffects()
      .form("attr-dict `:` type(fakeVal)");
  // This operation stores the inferred range of its operand in its attributes.
  withBounds(op("TestReflectBoundsOp", "reflect_bounds").operand("value", IntegerOrIndexOrVectorOfThem),
             optional(AnyIntegerAttr))
      .result("result", IntegerOrIndexOrVectorOfThem)
      .implements("InferIntRangeInterface", {"inferResultRanges"})
      .sameTypes({"value", "result"})
      .form("attr-dict value `:` type(result)");

  // Bounds of values, and of the dimensions of shaped values.
  op("TestValueWithBoundsOp", "value_with_bounds")
      .attribute("min", IndexAttr)
      .attribute("max", IndexAttr)
      .result("result", Index)
      .implements("ValueBoundsOpInterface", {"populateBoundsForIndexValue"})
      .form("attr-dict");
  op("ReifyBoundOp", "reify_bound")
      .operand("value", AnyType)
      .attribute("dim", optional(I64Attr))
      .attribute("type", StringAttr.withDefault("\"EQ\""))
      .attribute("constant", UnitAttr)
      .attribute("allow_integer_type", UnitAttr)
      .attribute("scalable", UnitAttr)
      .attribute("vscale_min", optional(I64Attr))
      .attribute("vscale_max", optional(I64Attr))
      .result("result", Index)
      .pure()
      .verifier()
      .include("pyxo/interfaces/ValueBounds.h")
      .members(
          "pyxo::BoundType getBoundType();\n"
          "pyxo::ValueBoundsConstraintSet::Variable getVariable();");
  op("CompareOp", "compare")
      .operand("var_operands", variadic(Index))
      .attribute("cmp", StringAttr.withDefault("\"EQ\""))
      .attribute("lhs_map", optional(AffineMapAttr))
      .attribute("rhs_map", optional(AffineMapAttr))
      .attribute("compose", optional(UnitAttr))
      .members(
          "pyxo::ValueBoundsConstraintSet::ComparisonOperator getComparisonOperator();\n"
          "pyxo::ValueBoundsConstraintSet::Variable getLhs();\n"
          "pyxo::ValueBoundsConstraintSet::Variable getRhs();")
      .verifier()
      .include("pyxo/interfaces/ValueBounds.h");
};
