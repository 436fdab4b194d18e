/*
 * Defines test operations for regions, results, attributes, element types, names in the text and
 * groups of operands or results. Each call of `op` starts a definition with a class name and a
 * name for the text, and the chained calls add its parts. Operands and results are numbered in the
 * order in which they are added, so moving a line changes the operation.
 */
#include "ops/Constraints.h"

using namespace generator;

// Predicates and method bodies are C++ inside strings, which the compiler doesn't check here. They
// use accessors named after the parts, such as `getX` for the operand `x`, so renaming a part
// means changing these strings too.
static const Definitions operations = [] {
  // Regions with a scope of their own.
  op("AffineScopeOp", "affine_scope")
      .region("region", RegionConstraint{"region with 1 blocks", 1})
      .traits(AffineScope)
      .ownText();
  // The dictionary needs its keyword because the region behind it also starts with a brace.
  op("AllocaScopeRegionOp", "alloca_scope_region")
      .region("region")
      .traits(AutomaticAllocationScope)
      .form("attr-dict-with-keyword region");

  // The region runs exactly once, hence the bounds of 1 and 1. Control that returns to the parent
  // delivers the operation's results, while entering the region passes no values. The memory
  // effects are those of the operations inside.
  op("AnyCondOp", "any_cond")
      .result("results", variadic(AnyType))
      .region("region")
      .implements(
          "RegionBranchOpInterface",
          {runsRegionOnce,
           {"getSuccessorInputs", "return successor.isParent() ? ValueRange(getResults()) : ValueRange();"},
           {"getRegionInvocationBounds", "bounds.push_back({1, 1});"}})
      .traits(HasRecursiveMemoryEffects)
      .includeInSource("dialect/RegionBranches.h");

  op("AnotherThreeResultOp", "another_three_result")
      .attribute("kind", MultiResultOpEnumAttr)
      .result("result1", I32)
      .result("result2", F32)
      .result("result3", F32);
  op("AnotherTwoResultOp", "another_two_result")
      .attribute("kind", MultiResultOpEnumAttr)
      .result("result1", F32)
      .result("result2", F32);

  // Attributes.
  op("AnyAttrOfOp", "any_attr_of_i32_str").attribute("attr", anyAttrOf({I32Attr, StringAttr}));
  // `AnyAttr` rules out nothing, so any further demand on the attribute is up to the operation's
  // own verifier.
  op("AttrWithTraitOp", "attr_with_trait").attribute("attr", AnyAttr).verifier();
  // Through `dialectArrayAttr`, the accessors work with the elements, such as an array of
  // `int32_t` for `b`, rather than with the attribute class.
  op("ArrayOfAttrOp", "array_of_attr_op")
      .attribute("a", dialectArrayAttr("test::ArrayOfUglyAttrsAttr", "test::TestAttrUglyAttr"))
      .attribute("b", dialectArrayAttr("test::ArrayOfIntsAttr", "int32_t"))
      .attribute("c", dialectArrayAttr("test::ArrayOfEnumsAttr", "test::SimpleEnumAttr"))
      .form("`a` `=` a `,` `b` `=` b `,` `c` `=` c attr-dict");

  // Types of elements.
  op("ArgAndResHaveFixedElementTypesOp", "arg_and_res_have_fixed_element_types")
      .operand("x", shapedOf(AnyType))
      .operand("y", shapedOf(AnyType))
      .result("res", shapedOf(AnyType))
      .predicate("fixed type combination",
                 "getElementTypeOrSelf(op.getX()).isSignlessInteger(32) && "
                 "getElementTypeOrSelf(op.getY()).isF32()")
      .predicate("'res' is 16-bit signless integer",
                 "getElementTypeOrSelf(op.getRes()).isSignlessInteger(16)");
  // The trait compares the result's shape with the broadcast shape of the operands: 4x1 and 1x3
  // give 4x3.
  op("BroadcastableOp", "broadcastable")
      .operand("", variadic(tensorOf(AnyType)))
      .result("", tensorOf(AnyType))
      .traits(ResultsBroadcastableShape);

  // Names of blocks and values.
  op("AsmBlockNameOp", "block_names")
      .region("body")
      .implements("OpAsmOpInterface", {"getAsmBlockNames"})
      .form("regions attr-dict-with-keyword");
  op("AsmDialectInterfaceOp", "asm_dialect_interface_op").result("", AnyType);
  // With a single variadic group, the total tells its size: of five results, the middle group
  // takes three. So no segment trait is needed.
  op("AsmInterfaceOp", "asm_interface_op")
      .result("", AnyType)
      .result("", variadic(AnyType))
      .result("", AnyType)
      .implements("OpAsmOpInterface", {"getAsmResultNames"});
  // Names no method of the interface, whereas the otherwise similar operation below lists
  // `getAsmBlockArgumentNames`.
  op("BlockArgumentNameFromTypeInterfaceOp", "block_argument_name_from_type_interface")
      .region("body")
      .implements("OpAsmOpInterface")
      .form("regions attr-dict-with-keyword");
  op("BlockArgumentNameFromTypeOp", "block_argument_name_from_type")
      .region("body")
      .implements("OpAsmOpInterface", {"getAsmBlockArgumentNames"})
      .form("regions attr-dict-with-keyword");

  // Sizes of groups.
  op("AttrSizedOperandOp", "attr_sized_operands")
      .operand("a", variadic(I32))
      .operand("b", variadic(I32))
      .operand("c", I32)
      .operand("d", variadic(I32))
      .traits(AttrSizedOperandSegments);
  // The total can't tell the sizes of three variadic groups, so the trait records the size of
  // each. With the sizes 2, 0, 1 and 1, `c` is the result with index 2.
  op("AttrSizedResultOp", "attr_sized_results")
      .result("a", variadic(I32))
      .result("b", variadic(I32))
      .result("c", I32)
      .result("d", variadic(I32))
      .traits(AttrSizedResultSegments);
  // An optional result is a group of size 0 or 1, which makes the total ambiguous as well: three
  // results could be 2, 1, 0 or 1, 1, 1.
  op("AttrSizedResultCompileTestOp", "attr_sized_results_compile_test")
      .result("a", variadic(I32))
      .result("b", I32)
      .result("c", optional(I32))
      .traits(AttrSizedResultSegments);

  op("BlackHoleOp", "blackhole").operand("operand", AnyType);
  // Each effect is tied to one operand, so that an analysis can tell the buffer that is read from
  // the one that is written.
  op("BufferBasedOp", "buffer_based")
      .operand("input", rankedOrUnrankedMemrefOf(AnyType))
      .operand("output", rankedOrUnrankedMemrefOf(AnyType))
      .effect("Read", "input")
      .effect("Write", "output")
      .form("`in` `(` input `:` type(input) `)` `out` `(` output `:` type(output) `)` attr-dict");

  // Only `args` count as arguments of the call; `prefix` and `suffix` are plain operands. Both
  // methods must name the same group, or reading and changing the arguments would disagree. Each
  // group has its own parentheses in the text, which shows the sizes even if a group is empty.
  op("CallWithSegmentsOp", "call_with_segments")
      .attribute("callee", FlatSymbolRefAttr)
      .operand("prefix", variadic(AnyType))
      .operand("args", variadic(AnyType))
      .operand("suffix", variadic(AnyType))
      .traits(AttrSizedOperandSegments)
      .implements("ArgAndResultAttrsOpInterface")
      .implements("CallOpInterface", {{"getArgOperands", "return getArgs();"},
                                      {"getArgOperandsMutable", "return getArgsMutable();"}})
      .form(
          "callee `(` prefix `:` type(prefix) `)` `(` args `:` type(args) `)` "
          "`(` suffix `:` type(suffix) `)` attr-dict");
};
