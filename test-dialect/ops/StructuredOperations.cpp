/*
 * Describes operations that write into given operands, some of which also carry a loop nest. Each
 * chain starts with `op` and adds operands, results, traits and interfaces; a pair inside
 * `implements` gives an interface method and its C++ body. The `structured` helper holds what the
 * two loop nest operations share, and its callers append the one interface that sets them apart.
 */
#include "test-dialect/ops/Constraints.h"

// Loop nests that are described by attributes, and operations that write into given operands.

using namespace generator;

static const Definitions structuredOperations = [] {
  // All operands form one flat list, so the sizes of the three groups are stored. In the text, `^`
  // ties each clause to its group: with two inputs, one output and nothing else, `ins` and `outs`
  // appear and the last parentheses are left out.
  op("TestDestinationStyleOp", "destination_style_op")
      .operand("inputs", variadic(AnyType))
      .operand("outputs", variadic(AnyType))
      .operand("other_operands", variadic(AnyType))
      .result("results", variadic(AnyType))
      .traits(AttrSizedOperandSegments)
      .implements("DestinationStyleOpInterface", {{"getDpsInitsMutable", "return getOutputsMutable();"}})
      .form(
          "attr-dict (`ins` `(` inputs^ `:` type(inputs) `)`)? (`outs` `(` outputs^ `:` type(outputs) `)`)? "
          "(`(` other_operands^ `:` type(other_operands) `)`)? (`->` type(results)^)?");
  // Offers the tiling interface with an empty iteration domain and no loops. Both
  // `getTiledImplementation` and `getResultTilePosition` report failure, so callers must cope with
  // an operation that has the interface but cannot be tiled.
  op("TilingNoDpsOp", "tiling_no_dps_op")
      .after("TestWithoutBoundsOp")
      .operand("lhs", rankedTensorOf(AnyType))
      .operand("rhs", rankedTensorOf(AnyType))
      .result("result", rankedTensorOf(AnyType))
      .pure()
      .implements("TilingInterface", {{"getIterationDomain", "return {};"},
                                      {"getLoopIteratorTypes", "return {};"},
                                      {"getTiledImplementation", "return dosk::failure();"},
                                      {"getResultTilePosition", "return dosk::failure();"}});

  // The reference in the return type matters: a deduced type would drop it, and interfaces chained
  // on by a caller would go to a copy. `members` only declares `regionBuilder`, while
  // `getRegionBuilder` returns its address, so every class made here needs its own definition.
  // Unlike in `destination_style_op`, the `outs` clause is always written.
  auto structured = [](const std::string &className, const std::string &mnemonic) -> OperationDefinition & {
    return op(className, mnemonic)
        .operand("inputs", variadic(AnyType))
        .operand("outputs", variadic(AnyType))
        .result("results", variadic(AnyType))
        .region("region")
        .traits(AttrSizedOperandSegments, SingleBlock)
        .implements("DestinationStyleOpInterface", {{"getDpsInitsMutable", "return getOutputsMutable();"}})
        .implements("IndexingMapOpInterface", {{"getIndexingMaps", "return findIndexingMaps(*this);"}})
        .implements("LinalgOp", {{"getIteratorTypesArray", "return findIteratorTypes(*this);"},
                                 {"getRegionBuilder", "return regionBuilder;"},
                                 {"getLibraryCallName", "return {};"},
                                 {"hasIndexSemantics", "return false;"}})
        .members(
            "static void regionBuilder(pyxo::ImplicitLocOpBuilder &builder, pyxo::Block &block, "
            "dosk::ArrayRef<pyxo::NamedAttribute> attributes, pyxo::EmitErrorFn emitError);")
        .form(
            "attr-dict (`ins` `(` inputs^ `:` type(inputs) `)`)? `outs` `(` outputs `:` type(outputs) `)` "
            "region (`->` type(results)^)?");
  };
  // Comes on top of the three interfaces that `structured` has already added.
  structured("TestLinalgConvOp", "linalg_conv_op").implements("ConvolutionOpInterface");
  structured("TestLinalgFillOp", "linalg_fill_op").implements("FillOpInterface");
  // Operations with the interfaces of those above, except LinalgOp, because they describe no loop nest.
  op("TestLinalgConvOpNotLinalgOp", "conv_op_not_linalg_op")
      .operand("", AnyType)
      .operand("", AnyType)
      .operand("", AnyType)
      .result("", rankedTensorOf(AnyType))
      .implements("ConvolutionOpInterface");
  // Takes two operands where the convolution above takes three.
  op("TestLinalgFillOpNotLinalgOp", "fill_op_not_linalg_op")
      .operand("", AnyType)
      .operand("", AnyType)
      .result("", rankedTensorOf(AnyType))
      .implements("FillOpInterface");
};
