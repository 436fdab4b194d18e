#include "test-dialect/ops/Constraints.h"

// Memory slots: allocations that can be replaced by the stored values, and operations whose result is another
// pointer to a slot.

using namespace generator;

/// An operation whose result points to the memory of its operand. It can be removed together with the uses of
/// its result.
static OperationDefinition &slotAlias(const std::string &className, const std::string &name,
                                      const TypeConstraint &source, std::vector<Method> projections = {},
                                      DefinitionLocation location = {}) {
  projections.emplace_back("getPromotableSlotAliases", "appendSlotAliases(*this, use, aliases);");
  return op(className, name, location)
      .operand("source", source, location)
      .implements("PromotableOpInterface",
                  {{"canUsesBeRemoved", "return blockOnResults(*this, newBlockingUses);"},
                   {"removeBlockingUses", "return DeletionKind::Delete;"}},
                  location)
      .implements("PromotableAliaserInterface", projections, location)
      .form("source attr-dict `:` function-type(source, results)");
}

static const Definitions memorySlots = [] {
  op("TestMultiSlotAlloca", "multi_slot_alloca")
      .result("results", variadic(memrefOf(I32)))
      .implements("PromotableAllocationOpInterface", {"getPromotableSlots",
                                                      "getDefaultValue",
                                                      {"handleBlockArgument", "return;"},
                                                      "handlePromotionComplete"})
      .implements("DestructurableAllocationOpInterface",
                  {"getDestructurableSlots", "destructure", "handleDestructuringComplete"})
      .form("attr-dict `:` function-type(operands, results)");
  // Creates a "test.tracked_value" for each value that was stored in the slot.
  op("TestSlotTracker", "slot_tracker")
      .operand("slot", memrefOf(AnyType))
      .attribute("name", StringAttr)
      .implements("PromotableOpInterface", {"canUsesBeRemoved",
                                            {"removeBlockingUses", "return DeletionKind::Delete;"},
                                            {"requiresReplacedValues", "return true;"},
                                            "visitReplacedValues"})
      .form("slot `,` name attr-dict `:` type(slot)");
  op("TestTrackedValue", "tracked_value")
      .operand("value", AnyType)
      .attribute("name", StringAttr)
      .form("value `,` name attr-dict `:` type(value)");

  slotAlias("TestTransparentAlias", "transparent_alias", memrefOf(I32)).result("result", memrefOf(I32));
  const std::vector<Method> casts = {
      {"projectSlotValueToAliasValue", "return castIfNeeded(*this, alias.elementType, slotValue, builder);"},
      {"projectAliasValueToSlotValue", "return castIfNeeded(*this, slot.elementType, aliasValue, builder);"}};
  slotAlias("TestTransparentCastAlias", "transparent_cast_alias", memrefOf(anyTypeOf({I32, F32})), casts)
      .result("result", memrefOf(anyTypeOf({I32, F32})));
  slotAlias("TestTransparentDualAlias", "transparent_dual_alias", memrefOf(I32), casts)
      .result("result_signed", memrefOf(SI32))
      .result("result_unsigned", memrefOf(UI32));
  // Points to a part of the slot. So a store through it also depends on the old content of the slot.
  slotAlias("TestPartialAlias", "partial_alias", memrefOf(AnyType),
            {{"projectSlotValueToAliasValue", "return castTo(*this, alias.elementType, slotValue, builder);"},
             {"projectAliasValueToSlotValue",
              "return castTo(*this, slot.elementType, {aliasValue, reachingDefinition}, builder);"}})
      .result("result", memrefOf(AnyType));
};
