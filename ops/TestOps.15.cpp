#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  needsDevice("TestNVVMRequiresSMFamilyCondMultiOp", "100f_or_sm_120f", {1002, 1202});
  needsDevice("TestNVVMRequiresSMFamilyCondOp", "100f", {1002});
  needsDevice("TestNVVMRequiresSMOp", "80", {800});
  needsDevice("TestNVVMRequirestSMArchCondMultiOp", "90a_or_sm_100a", {903, 1003});

  op("TestOpWithDefaultValuedProperties", "with_default_valued_properties")
      .attribute("a", I32Attr.withDefault("0"))
      .property("b", StringProp.withDefault("\"\""))
      .property("c", Int32Prop.withDefault("-1"))
      .property("unit", UnitProp)
      .form("(a^)? : (`na`) (b^)? (c^)? (unit^)? attr-dict");
  op("TestOpWithEmptyProperties", "empty_properties").form("prop-dict attr-dict");

  op("TestNoTerminatorOp", "switch_with_no_break")
      .operand("", Index)
      .attribute("cases", DenseI64ArrayAttr)
      .regions("caseRegions", RegionConstraint{"region with 1 blocks", 1})
      .traits(NoTerminator)
      .implements("RegionBranchOpInterface",
                  {{"getSuccessorRegions", "// Analyses see none of its regions entered."}})
      .form("operands attr-dict custom SwitchCases(cases, caseRegions)");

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

  op("TestOpOptionallyImplementingInterface", "op_optionally_implementing_interface")
      .attribute("implementsInterface", BoolAttr)
      .implements("TestOptionallyImplementedOpInterface");

  op("TestOpWithArrayProperties", "with_array_properties")
      .property("ints", arrayOf(Int64Prop))
      .property("strings", arrayOf(StringProp))
      .property("nested", arrayOf(arrayOf(Int32Prop)))
      .property("opt", optional(arrayOf(Int32Prop)))
      .property("explicitOptions", arrayOf(optional(Int64Prop)))
      .property("explicitUnits", arrayOf(UnitProp))
      .property("hasDefault", arrayOf(Int64Prop).withDefault("{}"))
      .form(
          "`ints` `=` ints `strings` `=` strings `nested` `=` nested `opt` `=` opt "
          "`explicitOptions` `=` explicitOptions `explicitUnits` `=` explicitUnits "
          "(hasDefault^ `thats_has_default`)? attr-dict");

  // Properties that custom directives read and print.
  op("TestOpUsingIntPropertyWithWorseBytecode", "using_int_property_with_worse_bytecode")
      .property("value", Int64AsAttributeProp);
  op("TestOpUsingPropertyInCustom", "using_property_in_custom")
      .property("prop", Int64ListProp)
      .form("custom UsingPropertyInCustom(prop) attr-dict");
  op("TestOpUsingPropertyInCustomAndOther", "using_property_in_custom_and_other")
      .property("prop", Int64ListProp)
      .property("other", Int64Prop)
      .form("custom UsingPropertyInCustom(prop) prop-dict attr-dict");
  op("TestOpUsingPropertyRefInCustom", "using_property_ref_in_custom")
      .property("first", Int64Prop)
      .property("second", Int64Prop)
      .form("custom IntProperty(first) `+` custom SumProperty(second, ref(first)) attr-dict");
  op("TestOpWithNiceProperties", "with_nice_properties")
      .property("prop", structProperty("test::PropertiesWithCustomPrint", "dialect/TestProperties.h",
                                       "test::TestOpWithNiceProperties"))
      .ownPropertyText()
      .members(R"(static dosk::LogicalResult readFromPyxoBytecode(pyxo::DialectBytecodeReader &reader,
    PropertiesWithCustomPrint &properties);
static void writeToPyxoBytecode(pyxo::DialectBytecodeWriter &writer, const PropertiesWithCustomPrint &properties);)")
      .form("prop-dict attr-dict");
};
