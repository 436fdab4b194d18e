#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  // Where they may stand.
  op("ChildOp", "child").traits(hasParent({"ParentOp"}));
  op("ChildWithAncestor", "child_with_ancestor").traits(hasAncestor({"ParentOp"}));
  op("ChildWithAncestorOneOf", "child_with_ancestor_one_of").traits(hasAncestor({"ParentOp", "ParentOp1"}));
  op("ChildWithParentOneOf", "child_with_parent_one_of").traits(hasParent({"ParentOp", "ParentOp1"}));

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

  op("ComplexOp", "complex_f64").result("", ComplexOfF64);
  op("ComplexTensorOp", "complex_f64_tensor").result("", tensorOf(ComplexOfF64));

  op("ConditionalSideEffectOp", "conditional_side_effect_op")
      .attribute("has_effects", BoolAttr)
      .result("result", AnyType)
      .implements("MemoryEffectOpInterface", {"getEffects"});
  op("ConditionallySpeculatableOp", "conditionally_speculatable_op")
      .operand("operand", I32)
      .result("result", I32)
      .implements("ConditionallySpeculatable", {"getSpeculatability"})
      .noMemoryEffects();

  // Calls, functions and blocks that conversions rewrite.
  op("ConversionCallOp", "conversion_call_op")
      .operand("arg_operands", variadic(AnyType))
      .attribute("callee", SymbolRefAttr)
      .attribute("arg_attrs", optional(DictionaryArrayAttr))
      .attribute("res_attrs", optional(DictionaryArrayAttr))
      .result("", variadic(AnyType))
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallOpInterface");
  function("ConversionFuncOp", "conversion_func_op").ownText();
  op("ConvertBlockArgsOp", "convert_block_args")
      .attribute("is_legal", optional(UnitAttr))
      .attribute("replace_with_operand", optional(UnitAttr))
      .attribute("duplicate", optional(UnitAttr))
      .operand("val", optional(AnyType))
      .region("body", RegionConstraint{"region with 1 blocks", 1})
      .traits(SingleBlock)
      .form(
          "val (`is_legal` is_legal^)? (`duplicate` duplicate^)? "
          "(`replace_with_operand` replace_with_operand^)? body attr-dict `:` "
          "function-type(val, results)");

  op("CopyOp", "copy")
      .operand("source", rankedOrUnrankedMemrefOf(AnyType))
      .operand("target", rankedOrUnrankedMemrefOf(AnyType))
      .effect("Read", "source")
      .effect("Write", "target")
      .form("`(` source `,` target `)` `:` `(` type(source) `,` type(target) `)` attr-dict");

  op("CustomDimensionListAttrOp", "custom_dimension_list_attr")
      .attribute("dimension_list", DenseI64ArrayAttr)
      .form("`dimension_list` `=` custom DimensionList(dimension_list) attr-dict");
  op("CustomResultsNameOp", "custom_result_name")
      .operand("optional", variadic(AnyInteger))
      .attribute("names", StringArrayAttr)
      .result("r", variadic(AnyInteger))
      .implements("OpAsmOpInterface", {"getAsmResultNames"});

  op("DataLayoutQueryOp", "data_layout_query").result("res", AnyType);
  op("DefaultDialectOp", "default_dialect")
      .region("body")
      .implements("OpAsmOpInterface", {{"getDefaultDialect", "return \"test\";"}})
      .form("regions attr-dict-with-keyword");

  // Arrays of numbers, and what their elements must be.
  op("DenseArrayAttrOp", "dense_array_attr")
      .attribute("i1attr", DenseBoolArrayAttr)
      .attribute("i8attr", DenseI8ArrayAttr)
      .attribute("i16attr", DenseI16ArrayAttr)
      .attribute("i32attr", DenseI32ArrayAttr)
      .attribute("i64attr", DenseI64ArrayAttr)
      .attribute("f32attr", DenseF32ArrayAttr)
      .attribute("f64attr", DenseF64ArrayAttr)
      .attribute("emptyattr", DenseI32ArrayAttr)
      .form(
          "`i1attr` `=` i1attr `i8attr` `=` i8attr `i16attr` `=` i16attr `i32attr` `=` i32attr "
          "`i64attr` `=` i64attr `f32attr` `=` f32attr `f64attr` `=` f64attr `emptyattr` `=` emptyattr "
          "attr-dict");
  op("ConfinedDenseArrayAttrOp", "confined_dense_array_attr")
      .attribute("emptyattr", increasing(DenseI16ArrayAttr))
      .attribute("i32attr", nonDecreasing(DenseI32ArrayAttr))
      .attribute("i64attr", increasing(DenseI64ArrayAttr));
  auto confined = [](const std::string &name, const std::string &mnemonic,
                     AttributeConstraint (*constrain)(AttributeConstraint)) {
    op(name, mnemonic)
        .attribute("i8attr", constrain(DenseI8ArrayAttr))
        .attribute("i16attr", constrain(DenseI16ArrayAttr))
        .attribute("i32attr", constrain(DenseI32ArrayAttr))
        .attribute("i64attr", constrain(DenseI64ArrayAttr))
        .attribute("f32attr", constrain(DenseF32ArrayAttr))
        .attribute("f64attr", constrain(DenseF64ArrayAttr))
        .attribute("emptyattr", constrain(DenseI16ArrayAttr));
  };
  confined("DenseArrayNonNegativeOp", "confined_non_negative_attr", nonNegative);
  confined("DenseArrayStrictlyPositiveAttrOp", "confined_strictly_positive_attr", positive);
};
