/*
 * Describes operations that run regions, store through them, track slots, or make and take tokens,
 * together with the returns that end such regions. Methods that several operations need are kept
 * as Method values and put into their interface lists, while a small local lambda builds the two
 * stores that differ in their successors alone. A method given as a bare name has its body written
 * elsewhere; one given as a pair carries its body as a string.
 */
#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  // Local to this lambda, so a nested lambda with an empty capture list, like store below, cannot
  // use it without capturing it.
  const RegionConstraint oneBlock = {"region with 1 blocks", 1};

  // Wrapping the bounds in optional lets the operation stand without them. Since sameTypes ties
  // value to result, the form writes one type and the other follows from it.
  withBounds(op("TestReflectBoundsOp", "reflect_bounds").operand("value", IntegerOrIndexOrVectorOfThem),
             optional(AnyIntegerAttr))
      .result("result", IntegerOrIndexOrVectorOfThem)
      .implements("InferIntRangeInterface", {"inferResultRanges"})
      .sameTypes({"value", "result"})
      .form("attr-dict value `:` type(result)");

  op("TestRegionBuilderOp", "region_builder");
  op("TestRemappedValueRegionOp", "remapped_value_region")
      .result("result", variadic(AnyType))
      .region("body", oneBlock)
      .traits(SingleBlock);
  op("TestRewriteOp", "rewrite").operand("input", AnyType).result("output", AnyType);
  op("TestSignatureConversionUndoOp", "signature_conversion_undo").region();
  op("TestSignatureConversionNoConverterOp", "signature_conversion_no_converter").region();

  // Regions that take values of other types than they are given.
  const Method entersWithEntries = {"getEntrySuccessorOperands", "return getEntries();"};
  // The body is entered with the entries and runs once. Because areTypesCompatible answers true
  // for whatever it is asked, an i32 entry may meet a block argument of another type without being
  // rejected for it.
  op("TestRegionTypeChangerOp", "region_type_changer")
      .operand("entries", variadic(AnyType))
      .result("results", variadic(AnyType))
      .region("body", oneBlock)
      .implements("RegionBranchOpInterface", {entersWithEntries,
                                              runsRegionOnce,
                                              takesResultsOrArguments,
                                              {"areTypesCompatible", "return true;"}})
      .traits(HasRecursiveMemoryEffects)
      .includeInSource("dialect/RegionBranches.h")
      .form("`(` operands `)` body `:` function-type(operands, results) attr-dict");
  // Built like region_type_changer, but mixesIntegers takes the place of the answer that accepts
  // everything. The terminator is named by its class as a string, so renaming
  // TestTypesCompatYieldOp means changing it here as well.
  op("TestRegionTypesCompatOp", "region_types_compat")
      .operand("entries", variadic(AnyType))
      .result("results", variadic(AnyType))
      .region("body", oneBlock)
      .traits(implicitTerminator("TestTypesCompatYieldOp"))
      .implements("RegionBranchOpInterface",
                  {entersWithEntries, runsRegionOnce, takesResultsOrArguments, mixesIntegers})
      .traits(HasRecursiveMemoryEffects)
      .includeInSource("dialect/RegionBranches.h");

  // Stores that run a region, too.
  auto store = [](const std::string &className, const std::string &mnemonic, const Method &successors) {
    // The write effect is tied to addr, and store_before_region is a required attribute, so
    // whoever builds the operation must say on which side of the region the store falls.
    op(className, mnemonic)
        .operand("addr", memrefOf(AnyType))
        .attribute("store_before_region", BoolAttr)
        .region("body")
        .traits(SingleBlock)
        .implements("RegionBranchOpInterface", {successors, takesResultsOrArguments})
        .effect("Write", "addr")
        .includeInSource("dialect/RegionBranches.h")
        .form("addr attr-dict-with-keyword regions `:` type(addr)");
  };
  store("TestStoreWithARegion", "store_with_a_region", runsRegionOnce);
  // Both the body and the parent are offered wherever control comes from. The body may therefore
  // be skipped, run once or run again, whereas runsRegionOnce serves the store without a loop.
  store("TestStoreWithALoopRegion", "store_with_a_loop_region",
        {"getSuccessorRegions",
         "successors.append({RegionSuccessor(&getBody()), RegionSuccessor::parent()});"});
  op("TestStoreWithARegionTerminator", "store_with_a_region_terminator")
      .implements("RegionBranchTerminatorOpInterface")
      .traits(ReturnLike, IsTerminator)
      .noMemoryEffects()
      .form("attr-dict");
  // When the slot is promoted this operation is deleted, as it has no result that could outlive
  // the slot. Answering true in requiresReplacedValues is what asks for the call to
  // visitReplacedValues, so the two belong together.
  op("TestSlotTracker", "slot_tracker")
      .operand("slot", memrefOf(AnyType))
      .attribute("name", StringAttr)
      .implements("PromotableOpInterface", {"canUsesBeRemoved",
                                            {"removeBlockingUses", "return DeletionKind::Delete;"},
                                            {"requiresReplacedValues", "return true;"},
                                            "visitReplacedValues"})
      .form("slot `,` name attr-dict `:` type(slot)");

  // Tokens: whoever makes or takes them has to say so.
  op("TestTokenAnyTypeOp", "token.any_type")
      .operand("operand", AnyType)
      .traits(TokenConsumerTrait)
      .form("operand attr-dict `:` type(operand)");
  // The operand type is fixed to Token, so the form leaves it out. The variant without the trait
  // accepts UncheckedType and therefore has to write its type.
  op("TestTokenConsumeOp", "token.consume")
      .operand("token", Token)
      .traits(TokenConsumerTrait)
      .form("token attr-dict");
  op("TestTokenConsumeWithoutTraitOp", "token.consume_without_trait")
      .operand("token", UncheckedType)
      .form("token attr-dict `:` type(token)");
  op("TestTokenProduceOp", "token.produce")
      .result("token", Token)
      .implements("InferTypeOpInterface")
      .traits(TokenProducerTrait)
      .form("attr-dict");
  op("TestTokenProduceWithoutTraitOp", "token.produce_without_trait")
      .result("token", UncheckedType)
      .form("attr-dict `:` type(token)");
  op("TestTokenRegionOp", "token.region").region().traits(TokenProducerTrait);

  // The builder without parameters passes an empty range on, so a return that hands back nothing
  // can be made without naming operands.
  op("TestReturnOp", "return")
      .operand("operands", variadic(AnyType))
      .pure()
      .implements("RegionBranchTerminatorOpInterface")
      .traits(ReturnLike, IsTerminator)
      .builder("", "build(builder, state, ValueRange());");
  // Only the values are handed on to the successor. With three operands, the first two are passed
  // and the last is ignored; one group is variadic, so its size is the total less one and needs no
  // segment sizes.
  op("TestReturnWithIgnoredValueOp", "return_with_ignored_value")
      .operand("values", variadic(AnyType))
      .operand("ignored", AnyType)
      .pure()
      .implements("RegionBranchTerminatorOpInterface",
                  {{"getMutableSuccessorOperands", "return getValuesMutable();"}})
      .traits(ReturnLike, IsTerminator);
};
