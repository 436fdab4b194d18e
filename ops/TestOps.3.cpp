/*
 * Describes operations that conversions start from or produce, integer attributes and types of
 * several kinds, isolated regions, and a loop with its terminator. Where the default builders
 * would not do, builder bodies are given as strings that fill the operation state directly. The
 * loop and its terminator depend on each other: the terminator carries one value for the next
 * round and one for the way out, with the types the loop expects.
 */
#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  const RegionConstraint oneBlock = {"region with 1 blocks", 1};

  // What conversions meet and make.
  op("IllegalOpTerminator", "illegal_op_terminator").traits(IsTerminator);
  // Leaving only this builder ensures that the operation is built with a region, a block and a
  // terminator. Creating the block moves the insertion point into it; the guard puts it back, as
  // otherwise the caller's next operation would land inside the region.
  op("IllegalOpWithRegion", "illegal_op_with_region")
      .onlyOwnBuilders()
      .builder("",
               "Region *region = state.addRegion();\n"
               "OpBuilder::InsertionGuard guard(builder);\n"
               "Block *block = builder.createBlock(region);\n"
               "builder.setInsertionPointToEnd(block);\n"
               "IllegalOpTerminator::create(builder, state.location);");
  op("IllegalOpWithRegionAnchor", "illegal_op_with_region_anchor");
  op("LegalOpA", "legal_op_a").attribute("status", StringAttr).result("", I32);
  op("LegalOpB", "legal_op_b").result("", I32);
  op("LegalOpC", "legal_op_c").operand("", I32).result("", I32);
  op("LegalOpD", "legal_op_d").operand("", AnyType);

  // Integers of every kind.
  op("IndexElementsAttrOp", "indexElementsAttr").attribute("attr", IndexElementsAttr);
  // The first attribute takes 32-bit integers whatever their sign, while the last two insist on
  // unsigned and signed ones.
  op("IntAttrOp", "int_attrs")
      .attribute("any_i32_attr", AnyI32Attr)
      .attribute("index_attr", IndexAttr)
      .attribute("ui32_attr", UI32Attr)
      .attribute("si32_attr", SI32Attr);
  op("IntElementsAttrOp", "int_elements_attr")
      .attribute("any_i32_attr", AnyI32ElementsAttr)
      .attribute("i32_attr", I32ElementsAttr);
  op("IntTypesOp", "int_types")
      .result("any_i16", integerOfWidth(16))
      .result("si32", SI32)
      .result("ui64", UI64)
      .result("any_int", AnyInteger);
  // Held by reference so that the loops add to the registered definition; a copy would collect the
  // operands and attributes and then be lost.
  auto &manyArguments = op("ManyArgsOp", "many_arguments");
  for (int i = 0; i < 9; ++i)
    manyArguments.operand("", I32);
  // Counts from 1 because the number becomes part of the name, giving attr1 to attr9. The loop
  // above merely repeats nine times.
  for (int i = 1; i <= 9; ++i)
    manyArguments.attribute("attr" + std::to_string(i), I64Attr);

  // Regions that see nothing of what stands around them, and others.
  op("IsolatedGraphRegionOp", "isolated_graph_region")
      .region("region")
      .implements("RegionKindInterface", {{"getRegionKind", "return RegionKind::Graph;"}})
      .traits(IsIsolatedFromAbove)
      .form("attr-dict-with-keyword region");
  // Operands are listed beside the region because isolation keeps its body from using outer values
  // directly.
  op("IsolatedOneRegionOp", "isolated_one_region_op")
      .operand("operands", variadic(AnyType))
      .result("results", variadic(AnyType))
      .region("region")
      .traits(IsIsolatedFromAbove)
      .form("attr-dict-with-keyword operands region `:` type(operands) `->` type(results)");
  // The index comes in as an operand, since the isolated region cannot reach for it outside. Its
  // text is handled by code written by hand, so a change to operand or region has to be carried
  // over there.
  op("IsolatedRegionOp", "isolated_region")
      .operand("input", Index)
      .region("region", oneBlock)
      .traits(IsIsolatedFromAbove)
      .ownText();
  op("IsolatedRegionsOp", "isolated_regions")
      .regions("regions")
      .traits(IsIsolatedFromAbove)
      .form("attr-dict-with-keyword regions");
  // Regions handed to its builders stand before as many new ones.
  op("ManyRegionsOp", "many_regions")
      .regions("regions")
      .builder("std::unique_ptr<pyxo::Region> region",
               "state.addRegion(std::move(region));\n"
               "build(builder, state, 1u);")
      .builder("dosk::SmallVectorImpl<std::unique_ptr<pyxo::Region>> &&regions",
               "for (std::unique_ptr<pyxo::Region> &region : regions)\n"
               "  state.addRegion(std::move(region));\n"
               "build(builder, state, static_cast<unsigned>(regions.size()));");

  // A loop that takes an integer round after round, and ends with a float.
  op("LoopBlockOp", "loop_block")
      .operand("initValue", I32)
      .result("loopResult", F32)
      .region("body", oneBlock)
      .implements("RegionBranchOpInterface", {{"getEntrySuccessorOperands", "return (*this)->getOperands();"},
                                              repeatsRegion,
                                              takesResultsOrArguments})
      .traits(HasRecursiveMemoryEffects)
      .includeInSource("dialect/RegionBranches.h")
      .form("initValue `:` function-type(initValue, loopResult) body attr-dict-with-keyword");
  // The integer iterValue goes back to the start of the body and the float exitValue becomes the
  // loop result, matching initValue and loopResult in type. So getMutableSuccessorOperands must
  // pick one of them according to where control goes; passing both on would fit neither target.
  op("LoopBlockTerminatorOp", "loop_block_term")
      .operand("iterValue", I32)
      .operand("exitValue", F32)
      .implements("RegionBranchTerminatorOpInterface", {"getMutableSuccessorOperands"})
      .pure()
      .traits(IsTerminator)
      .form("`iter` iterValue `exit` exitValue attr-dict");

  // The trait compares shapes and not element types, which have to differ here: two tensors of 4
  // f32 values give one of 4 i1 values. The form writes the whole function type, as the shape is
  // not known from the definition.
  op("LessThanOp", "less_than")
      .operand("lhs", rankedTensorOf(F32))
      .operand("rhs", rankedTensorOf(F32))
      .result("", rankedTensorOf(I1))
      .traits(SameOperandsAndResultShape)
      .form("lhs `,` rhs attr-dict `:` function-type(operands, results)");
  op("MakeTupleOp", "make_tuple").operand("inputs", variadic(AnyType)).result("", tupleOf(AnyType));
};
