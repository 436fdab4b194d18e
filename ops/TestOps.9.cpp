/*
 * Defines operations that test single features: symbols, text parsed by hand, number attributes,
 * promised interfaces, speculation, memory effects, control flow between regions, and bounds of
 * values. Some belong together, as the operations with regions name the yield operation that ends
 * their blocks. In the lists given to implements, a bare name only names a method, while a pair
 * also supplies its body. One static Definitions object takes them all.
 */
#include "ops/Constraints.h"

using namespace generator;

static const Definitions operations = [] {
  const RegionConstraint oneBlock = {"region with 1 blocks", 1};

  // Both bodies replace the usual handling of visibility. The symbol is private whatever its
  // attributes say, and an attempt to change that reports an error and changes nothing. The second
  // body relies on the method's parameter being called visibility.
  op("OverriddenSymbolVisibilityOp", "overridden_symbol_visibility")
      .attribute("sym_name", StringAttr)
      .implements("SymbolOpInterface", {{"getVisibility", "return SymbolTable::Visibility::Private;"},
                                        {"setVisibility",
                                         "emitOpError(\"cannot change visibility of symbol to \") << "
                                         "stringifyVisibility(visibility);"}});

  op("ParentOp", "parent").region("region");
  op("ParentOp1", "parent1").region("region");

  op("ParseB64BytesOp", "parse_b64").attribute("b64", StringAttr).ownText();
  op("ParseIntegerLiteralOp", "parse_integer_literal").result("results", variadic(Index)).ownText();
  op("ParseWrappedKeywordOp", "parse_wrapped_keyword").attribute("keyword", StringAttr).ownText();

  // Attributes of numbers.
  op("PositiveIntAttrOp", "positive_int_attr")
      .attribute("i32attr", positive(I32Attr))
      .attribute("i64attr", positive(I64Attr));
  // The tests accept signless integers only, so i32 passes for the first attribute, but si32 and
  // ui32 do not.
  op("RankedIntElementsAttrOp", "ranked_int_elements_attr")
      .attribute("vector_i32_attr", intElementsAttr("32-bit signless int", "type.isSignlessInteger(32)", "2"))
      .attribute("matrix_i64_attr",
                 intElementsAttr("64-bit signless int", "type.isSignlessInteger(64)", "4, 8"));

  // Classes that have an interface, or for which somebody has promised one.
  op("PromisedInterfacesOp", "promised_interfaces")
      .operand("promisedValue",
               TypeConstraint{.test = "!isa<TokenType>(type) && "
                                      "type.hasPromiseOrImplementsInterface<TestExternalTypeInterface>()",
                              .header = "dialect/interfaces/TestExternalTypeInterface.h"})
      .attribute("promisedAttr",
                 AttributeConstraint{
                     .summary = "any attribute promising or implementing the TestExternalAttrInterface attr "
                                "interface",
                     .test = "attribute.hasPromiseOrImplementsInterface<TestExternalAttrInterface>()",
                     .header = "dialect/interfaces/TestExternalAttrInterface.h"});

  // Whether they may run early.
  op("PureOp", "always_speculatable_op").result("result", I32).pure();
  // Whether this may run early depends on the operations in its body: one that must not be
  // speculated there is enough to forbid it. Its memory effects are likewise those of the body.
  op("RecursivelySpeculatableOp", "recursively_speculatable_op")
      .result("result", I32)
      .region("body", oneBlock)
      .implements("ConditionallySpeculatable")
      .traits(RecursivelySpeculatableImplTrait, HasRecursiveMemoryEffects);

  // Accepts memref<f32> and memref<4xi8>, but neither memref<2x2xf32>, whose rank is 2, nor
  // memref<4xi32>, whose element type is not listed.
  op("RankLessThan2I8F32MemRefOp", "rank_less_than_2_I8_F32_memref")
      .result("memref", memrefOfRank({0, 1}, anyTypeOf({I8, F32})));
  op("RankedTensorOp", "ranked_tensor_op").operand("tensor", rankedTensorOf(AnyType));

  op("ReadBufferOp", "read_buffer")
      .operand("buffer", rankedOrUnrankedMemrefOf(AnyType))
      .implements("MemoryEffectOpInterface", {"getEffects"});
  // States its effects operand by operand, reading input and writing output, where ReadBufferOp
  // names getEffects instead. A block without a terminator gets a RegionYieldOp.
  op("RegionBufferBasedOp", "region_buffer_based")
      .operand("input", rankedOrUnrankedMemrefOf(AnyType))
      .operand("output", rankedOrUnrankedMemrefOf(AnyType))
      .region("region")
      .traits(SingleBlock, implicitTerminator("RegionYieldOp"))
      .effect("Read", "input")
      .effect("Write", "output")
      .form("`in` `(` input `:` type(input) `)` `out` `(` output `:` type(output) `)` region attr-dict");
  // An implicit terminator is created without arguments, which is what the builder with the empty
  // parameter list is for. It puts a null Value in the operand's place, so the operand still has
  // to be set afterwards.
  op("RegionYieldOp", "region_yield")
      .operand("value", AnyType)
      .pure()
      .implements("RegionBranchTerminatorOpInterface")
      .traits(ReturnLike, IsTerminator)
      .builder("", "state.addOperands(Value());")
      .form("value `:` type(value) attr-dict");

  // One of two regions, and then a third that they both lead to.
  op("RegionIfOp", "region_if")
      .operand("", variadic(AnyType))
      .result("results", variadic(AnyType))
      .region("thenRegion", oneBlock)
      .region("elseRegion")
      .region("joinRegion")
      .traits(SingleBlock, implicitTerminator("RegionIfYieldOp"))
      .implements("RegionBranchOpInterface", {"getSuccessorRegions",
                                              {"getEntrySuccessorOperands", "return (*this)->getOperands();"},
                                              {"getRegionInvocationBounds", "bounds.assign(3, {0, 1});"},
                                              takesResultsOrArguments})
      .traits(HasRecursiveMemoryEffects)
      .includeInSource("dialect/RegionBranches.h")
      .ownText();
  // Ends the blocks of RegionIfOp, which names it as implicit terminator. It takes any number of
  // values, including none, whereas RegionYieldOp takes exactly one.
  op("RegionIfYieldOp", "region_if_yield")
      .operand("results", variadic(AnyType))
      .noMemoryEffects()
      .implements("RegionBranchTerminatorOpInterface")
      .traits(ReturnLike, IsTerminator)
      .form("results `:` type(results) attr-dict");

  // A default is C++ text, so the inner quotes are needed to make it the string "EQ" and not an
  // identifier. The two members use types from ValueBounds.h, hence the include.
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
  // Only sizes of single dimensions can be had: the other two methods always fail, so a caller has
  // to go through reifyDimOfResult.
  reifiesSizes("DimOfResult", "dim_of_result",
               {"reifyDimOfResult",
                {"reifyResultShapes", "return dosk::failure();"},
                {"reifyShapeOfResult", "return dosk::failure();"}});
};
