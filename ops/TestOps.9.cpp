#include "generator/Definitions.h"

using namespace generator;

static const Definitions operations = [] {
  op("ParentOp", "parent").region("region");
  op("ParentOp1", "parent1").region("region");

  op("ParseB64BytesOp", "parse_b64").attribute("b64", StringAttr).ownText();
  op("ParseIntegerLiteralOp", "parse_integer_literal").result("results", variadic(Index)).ownText();
  op("ParseWrappedKeywordOp", "parse_wrapped_keyword").attribute("keyword", StringAttr).ownText();

  op("ReadBufferOp", "read_buffer")
      .operand("buffer", rankedOrUnrankedMemrefOf(AnyType))
      .implements("MemoryEffectOpInterface", {"getEffects"});
  op("RegionBufferBasedOp", "region_buffer_based")
      .operand("input", rankedOrUnrankedMemrefOf(AnyType))
      .operand("output", rankedOrUnrankedMemrefOf(AnyType))
      .region("region")
      .traits(SingleBlock, implicitTerminator("RegionYieldOp"))
      .effect("Read", "input")
      .effect("Write", "output")
      .form("`in` `(` input `:` type(input) `)` `out` `(` output `:` type(output) `)` region attr-dict");
  op("RegionYieldOp", "region_yield")
      .operand("value", AnyType)
      .pure()
      .implements("RegionBranchTerminatorOpInterface")
      .traits(ReturnLike, IsTerminator)
      .builder("", "state.addOperands(Value());")
      .form("value `:` type(value) attr-dict");
};
