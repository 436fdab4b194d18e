#include "test-dialect/ops/Constraints.h"

// Memory that can be replaced by the values it would hold, and the other names that it has.

using namespace generator;

/// A second name for a piece of memory, which goes once its own uses are gone.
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
  // Leaves a "test.tracked_value" behind for everything that was stored in the slot.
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
  // It covers part of the slot only, so what the slot holds depends on what it held before.
  slotAlias("TestPartialAlias", "partial_alias", memrefOf(AnyType),
            {{"projectSlotValueToAliasValue", "return castTo(*this, alias.elementType, slotValue, builder);"},
             {"projectAliasValueToSlotValue",
              "return castTo(*this, slot.elementType, {aliasValue, reachingDefinition}, builder);"}})
      .result("result", memrefOf(AnyType));
};
