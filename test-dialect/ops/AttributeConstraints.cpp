#include "test-dialect/ops/Constraints.h"

// Attributes of every kind: their constraints and their defaults.

using namespace generator;

static const Definitions attributeConstraints = [] {
  // Attributes of several classes, or with a trait.
  op("AnyAttrOfOp", "any_attr_of_i32_str").attribute("attr", anyAttrOf({I32Attr, StringAttr}));
  op("AttrWithTraitOp", "attr_with_trait").attribute("attr", AnyAttr).verifier();
  op("SlashAttrOp", "slash_attr").attribute("attr", withoutSummary(dialectAttr("test::SlashAttr")));

  // Integers and floats.
  op("IntAttrOp", "int_attrs")
      .attribute("any_i32_attr", AnyI32Attr)
      .attribute("index_attr", IndexAttr)
      .attribute("ui32_attr", UI32Attr)
      .attribute("si32_attr", SI32Attr);
  op("NonNegIntAttrOp", "non_negative_int_attr")
      .attribute("i32attr", nonNegative(I32Attr))
      .attribute("i64attr", nonNegative(I64Attr));
  op("PositiveIntAttrOp", "positive_int_attr")
      .attribute("i32attr", positive(I32Attr))
      .attribute("i64attr", positive(I64Attr));
  op("FloatAttrOp", "float_attrs").attribute("float_attr", AnyAttr);

  // Constants with many elements.
  op("I32ElementsAttrOp", "i32ElementsAttr").attribute("attr", I32ElementsAttr);
  op("IndexElementsAttrOp", "indexElementsAttr").attribute("attr", IndexElementsAttr);
  op("IntElementsAttrOp", "int_elements_attr")
      .attribute("any_i32_attr", AnyI32ElementsAttr)
      .attribute("i32_attr", I32ElementsAttr);
  op("RankedIntElementsAttrOp", "ranked_int_elements_attr")
      .attribute("vector_i32_attr", intElementsAttr("32-bit signless int", "type.isSignlessInteger(32)", "2"))
      .attribute("matrix_i64_attr",
                 intElementsAttr("64-bit signless int", "type.isSignlessInteger(64)", "4, 8"));
  op("FloatElementsAttrOp", "float_elements_attr")
      .attribute("scalar_f32_attr", floatElementsAttr(F32, "2"))
      .attribute("tensor_f64_attr", floatElementsAttr(F64, "4, 8"));
  op("StringElementsAttrOp", "string_elements_attr").attribute("scalar_string_attr", StringElementsAttr);

  // Arrays.
  op("ArrayOfAttrOp", "array_of_attr_op")
      .attribute("a", dialectArrayAttr("test::ArrayOfUglyAttrsAttr", "test::TestAttrUglyAttr"))
      .attribute("b", dialectArrayAttr("test::ArrayOfIntsAttr", "int32_t"))
      .attribute("c", dialectArrayAttr("test::ArrayOfEnumsAttr", "test::SimpleEnumAttr"))
      .form("`a` `=` a `,` `b` `=` b `,` `c` `=` c attr-dict");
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

  // Types as attributes, and attributes that have a type.
  op("TypeArrayAttrOp", "type_array_attr").attribute("attr", TypeArrayAttr);
  op("TypeArrayAttrWithDefaultOp", "type_array_attr_with_default")
      .attribute("attr", TypeArrayAttr.withDefault("builder.getArrayAttr({})"));
  op("TypeAttrOfOp", "type_attr_of").attribute("type", typeAttrOf(I64)).form("attr-dict type");
  op("TypedAttrOp", "typed_attr")
      .attribute("type", TypeAttr)
      .attribute("attr", AnyAttr)
      .form("attr-dict type `=` custom AttrElideType(ref(type), attr)")
      .textNeeds("isReadableAs(op.getType(), op.getAttrAttr())");
  const AttributeConstraint IntegerStringAttr = stringAttrOf(AnyInteger);
  op("TypedStringAttrWithMixedTypeOp", "string_attr_with_mixed_type")
      .attribute("attr", anyAttrOf({IntegerStringAttr, I64Attr}))
      .form("attr attr-dict");
  op("TypedStringAttrWithTypeOp", "string_attr_with_type")
      .attribute("attr", IntegerStringAttr)
      .form("attr attr-dict");

  // Attributes that are not printed if they have their default value.
  op("TestDefaultAttrPrintOp", "default_value_print")
      .attribute("value_with_default", I32Attr.withDefault("0"))
      .operand("operand", I32)
      .form("attr-dict operand");
  op("TestDefaultStrAttrHasValueOp", "has_str_value")
      .attribute("value", StringAttr.withDefault("\"\""))
      .form("attr-dict");
  op("TestDefaultStrAttrNoValueOp", "no_str_value").attribute("value", StringAttr).form("attr-dict");
};
