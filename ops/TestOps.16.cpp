#include "ops/Constraints.h"

using namespace generator;

const RegionConstraint oneBlock = {"region with 1 blocks", 1};

static const Definitions operations = [] {
  // It covers part of the slot only, so what the slot holds depends on what it held before.
  slotAlias("TestPartialAlias", "partial_alias", memrefOf(AnyType),
            {{"projectSlotValueToAliasValue", "return castTo(*this, alias.elementType, slotValue, builder);"},
             {"projectAliasValueToSlotValue",
              "return castTo(*this, slot.elementType, {aliasValue, reachingDefinition}, builder);"}})
      .result("result", memrefOf(AnyType));

  op("TestOpWithRegionFold", "op_with_region_fold")
      .operand("operand", AnyType)
      .result("result", AnyType)
      .region("region", oneBlock)
      .folder();
  op("TestOpWithRegionFoldNoMemoryEffect", "op_with_region_fold_no_side_effect")
      .region("region", oneBlock)
      .noMemoryEffects();
  op("TestOpWithRegionPattern", "op_with_region_pattern").region("region", oneBlock).canonicalizer();
  op("TestOpWithVariadicResultsAndFolder", "op_with_variadic_results_and_folder")
      .operand("operands", variadic(I32))
      .result("results", variadic(I32))
      .folder();

  // Directives that look at what the form has read before them.
  op("TestOpWithRegionRef", "dummy_op_with_region_ref")
      .region("region")
      .traits(NoTerminator)
      .form("region attr-dict custom DummyRegionRef(ref(region))");
  op("TestOpWithSuccessorRef", "dummy_op_with_successor_ref")
      .successor("successor")
      .form("successor attr-dict custom DummySuccessorRef(ref(successor))");

  op("TestOpWithOptionalProperties", "with_optional_properties")
      .attribute("anAttr", optional(I32Attr))
      .property("simple", optional(Int64Prop))
      .property("simplei8", optional(Int8Prop))
      .property("simpleui8", optional(UInt8Prop))
      .property("nonTrivialStorage", optional(StringProp))
      .property("hasDefault", delimitedOptional(Int64Prop))
      .property("nested", delimitedOptional(optional(Int64Prop)))
      .property("longSyntax", delimitedOptional(StringProp))
      .property("hasUnit", UnitProp)
      .property("maybeUnit", delimitedOptional(UnitProp))
      .form(
          "(`anAttr` `=` anAttr^)? (`simple` `=` simple^)? (`simplei8` `=` simplei8^)? "
          "(`simpleui8` `=` simpleui8^)? (`nonTrivialStorage` `=` nonTrivialStorage^)? "
          "(`hasDefault` `=` hasDefault^)? (`nested` `=` nested^)? (`longSyntax` `=` longSyntax^)? "
          "(`hasUnit` hasUnit^)? (`maybeUnit` `=` maybeUnit^)? attr-dict");

  op("TestOpWithProperties", "with_properties")
      .property("a", Int64Prop)
      .attribute("b", StringAttr)
      .property("c", StringProp)
      .property("flag", BoolProp)
      .property("array", Int64ListProp)
      .property("array32", Int32ListProp)
      .form(
          "`a` `=` a `,` `b` `=` b `,` `c` `=` c `,` `flag` `=` flag `,` `array` `=` array `,` "
          "`array32` `=` array32 attr-dict");
  for (const char *number : {"", "2"})
    op(std::string("TestOpWithWrappedProperties") + number, std::string("with_wrapped_properties") + number)
        .property("prop", structProperty("test::test_properties::MyPropStruct", "dialect/TestProperties.h"))
        .form("prop-dict attr-dict");
  op("TestOpWithVersionedProperties", "with_versioned_properties")
      .property("prop", structProperty("test::VersionedProperties", "dialect/TestProperties.h",
                                       "test::TestOpWithVersionedProperties"))
      .members(
          "static dosk::LogicalResult readFromPyxoBytecode(pyxo::DialectBytecodeReader &reader, "
          "test::VersionedProperties &properties);\n"
          "static void writeToPyxoBytecode(pyxo::DialectBytecodeWriter &writer, "
          "const test::VersionedProperties &properties);")
      .form("prop attr-dict");
};
