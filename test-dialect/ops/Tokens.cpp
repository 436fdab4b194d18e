#include "test-dialect/ops/Constraints.h"

// Tokens: values that only express a dependency. Operations that produce or use tokens need a trait for it.

using namespace generator;

static const Definitions tokens = [] {
  op("TestTokenProduceOp", "token.produce")
      .result("token", Token)
      .implements("InferTypeOpInterface")
      .traits(TokenProducerTrait)
      .form("attr-dict");
  op("TestTokenConsumeOp", "token.consume")
      .operand("token", Token)
      .traits(TokenConsumerTrait)
      .form("token attr-dict");
  op("TestTokenRegionOp", "token.region").region().traits(TokenProducerTrait);
  op("TestTokenAnyTypeOp", "token.any_type")
      .operand("operand", AnyType)
      .traits(TokenConsumerTrait)
      .form("operand attr-dict `:` type(operand)");
  // Operations without the trait. The verifier refuses them.
  op("TestTokenProduceWithoutTraitOp", "token.produce_without_trait")
      .result("token", UncheckedType)
      .form("attr-dict `:` type(token)");
  op("TestTokenConsumeWithoutTraitOp", "token.consume_without_trait")
      .operand("token", UncheckedType)
      .form("token attr-dict `:` type(token)");
  op("TestTokenRegionWithoutTraitOp", "token.region_without_trait").region();
};
