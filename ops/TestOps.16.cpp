/*
 * Describes test operations to a code generator, adding them one after another inside a single
 * lambda that initialises a static Definitions object. A call to op or slotAlias names a C++ class
 * and a mnemonic, and the chained calls add operands, properties, results, regions, traits and the
 * text form. Method and builder bodies are C++ held in strings, so the compiler of this source
 * does not check them; a slip there shows up later, in the code made from them. Form strings refer
 * to operands, properties and results by name, so renaming one means changing its form too.
 */
#include "ops/Constraints.h"

using namespace generator;

// Stands ahead of the operations because objects of one source are initialised in order, and the
// lambda can use it without a capture because it is at namespace scope. The count in the words and
// the number 1 are separate arguments, so change both together.
const RegionConstraint oneBlock = {"region with 1 blocks", 1};

static const Definitions operations = [] {
  // The form spells out lhs but not rhs, so rhs reaches the text through prop-dict. Dropping
  // prop-dict would leave it no place there.
  op("TestOpWithPropertiesAndAttr", "with_properties_and_attr")
      .attribute("lhs", I32Attr)
      .property("rhs", Int64Prop)
      .form("lhs prop-dict attr-dict");
  // The builders take a plain uint32_t, wrap it as a 32-bit integer attribute and pass everything
  // on to another build overload. The last one takes no result type, which works because the
  // operation can infer it through inferReturnTypes.
  op("TestOpWithPropertiesAndInferredType", "with_properties_and_inferred_type")
      .attribute("lhs", I32Attr)
      .property("rhs", Int64Prop)
      .attribute("packed", optional(UnitAttr))
      .result("result", AnyType)
      .implements("InferTypeOpInterface", {"inferReturnTypes"})
      .builder("pyxo::Type resultType, uint32_t lhs, int64_t rhs, pyxo::UnitAttr packed",
               "build(builder, state, resultType, builder.getI32IntegerAttr(lhs), rhs, packed);")
      .builder("pyxo::TypeRange resultTypes, uint32_t lhs, int64_t rhs, pyxo::UnitAttr packed",
               "build(builder, state, resultTypes, builder.getI32IntegerAttr(lhs), rhs, packed);")
      .builder("uint32_t lhs, int64_t rhs, pyxo::UnitAttr packed",
               "build(builder, state, builder.getI32IntegerAttr(lhs), rhs, packed);")
      .form("lhs prop-dict attr-dict");
  // Two variadic groups of the same type cannot be told apart by counting: four operands could be
  // 1 and 3 or 2 and 2. The segment traits record the sizes, for operands and results separately.
  op("TestOpWithVariadicSegmentProperties", "variadic_segment_prop")
      .operand("a1", variadic(I64))
      .operand("a2", variadic(I64))
      .result("b1", variadic(I64))
      .result("b2", variadic(I64))
      .traits(AttrSizedOperandSegments, AttrSizedResultSegments)
      .form("a1 `:` a2 `:` type(b1) `:` type(b2) prop-dict attr-dict `end`");
  // The length upperLen is not stored with the operation. The first snippet computes it from the
  // operands and transforms, and the second turns the number into a 32-bit attribute when one is
  // wanted.
  op("TestPropOp", "prop")
      .operand("upperInits", variadic(Index))
      .attribute("transforms", I32ElementsAttr)
      .result("results", variadic(AnyType))
      .derivedAttribute("upperLen", "uint32_t",
                        "countInitsPerTransform(op.getUpperInits(), op.getTransforms())",
                        "builder.getI32IntegerAttr(static_cast<int32_t>(value))")
      .includeInSource("dialect/DerivedValues.h");
  // The properties are named directly in the form, so it needs no prop-dict. The result type is
  // fixed to I32 and need not be written either.
  op("TestPropPatternOp1", "prop_pattern_op_1")
      .property("tag", StringProp)
      .property("val", Int64Prop)
      .property("cond", BoolProp)
      .result("results", I32)
      .form("tag val cond attr-dict");
  op("TestPropPatternOp2", "prop_pattern_op_2")
      .operand("in", I32)
      .property("tag", StringProp)
      .form("in tag attr-dict");
  op("TestRecursiveRewriteOp", "recursive_rewrite").attribute("depth", I64Attr).form("depth attr-dict");
  // A terminator that also produces a value. Both successors have an operand group of their own,
  // and without the segment sizes three operands could mean 1 and 2 as well as 2 and 1.
  op("TestProducingBranchOp", "producing_br")
      .operand("firstOperands", variadic(AnyType))
      .operand("secondOperands", variadic(AnyType))
      .result("dummy", I32)
      .successor("first")
      .successor("second")
      .traits(AttrSizedOperandSegments)
      .implements("BranchOpInterface", {"getSuccessorOperands"})
      .traits(IsTerminator);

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
  // The successor has to come first in the form, since ref hands the custom directive what was
  // already read and does not read it again.
  op("TestOpWithSuccessorRef", "dummy_op_with_successor_ref")
      .successor("successor")
      .form("successor attr-dict custom DummySuccessorRef(ref(successor))");

  // The groups in the form are optional, and the element marked ^ decides whether its group is
  // printed. The property nested wraps one optional in another, so it has three states: absent,
  // present with nothing inside, or holding a number such as 5. The hasUnit group has no equals
  // sign, as a unit carries no value beyond being there.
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

  // Here b is an attribute among properties, yet the form treats them alike. The keywords and
  // commas are fixed, so the order in the text is the order in this string.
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
  // The number is appended to class name and mnemonic alike, so the second pass gives
  // TestOpWithWrappedProperties2 and with_wrapped_properties2. Both operations share one struct,
  // so a change to it reaches both.
  for (const char *number : {"", "2"})
    op(std::string("TestOpWithWrappedProperties") + number, std::string("with_wrapped_properties") + number)
        .property("prop", structProperty("test::test_properties::MyPropStruct", "dialect/TestProperties.h"))
        .form("prop-dict attr-dict");
  // The two members are only declared here, and their bodies have to be written by hand. Reader
  // and writer both work on the whole struct, so a field added to it concerns both, and they must
  // agree on the order of what they store.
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
