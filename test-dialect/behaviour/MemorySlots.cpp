/*
 * Lets an allocation with several results give up its slots one at a time, either to promotion,
 * which replaces a slot by values, or to destructuring, which splits it into one allocation for
 * each used part. Both paths end in withoutSlot, which rebuilds the allocation with one result
 * less and returns it for the next round. Further functions serve operations that forward a
 * pointer, and a tracker that records replaced values.
 */
#include "test-dialect/behaviour/MemorySlots.h"
#include "pyxo/interfaces/DestructurableTypeInterface.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/ir/BuiltinOps.h"
#include "test-dialect/ops/Folding.h"
#include "test-dialect/ops/MemorySlots.h"

// Memory slots: allocations that can be replaced by the stored values, and operations that take a pointer to
// a slot and return further pointers to it.

using namespace pyxo;

namespace test {

// test.multi_slot_alloca: an allocation with one slot for each result.

dosk::SmallVector<MemorySlot, 1> TestMultiSlotAlloca::getPromotableSlots() {
  dosk::SmallVector<MemorySlot, 1> slots;
  for (OpResult result : (*this)->getResults())
    slots.push_back({result, getElementTypeOrSelf(result.getType())});
  return slots;
}

Value TestMultiSlotAlloca::getDefaultValue(const MemorySlot &slot, OpBuilder &builder) {
  return TestOpConstant::create(builder, getLoc(), slot.elementType, builder.getI32IntegerAttr(42))
      ->getResult(0);
}

/// Erases `op`. If this is the insertion point of `builder`, replaces the insertion point by `next`.
static void eraseOp(Operation *op, Operation *next, OpBuilder &builder) {
  // A builder that still pointed at the erased operation would insert next to freed memory. If the
  // operation is the last in its block, `next` is null, so the block is passed as well.
  if (builder.getInsertionOperation() == op)
    builder.setInsertionPoint(op->getBlock(), next);
  op->erase();
}

/// Replaces the allocation by one without `slot`. If it has no other slot, erases it and returns nothing.
static std::optional<TestMultiSlotAlloca> withoutSlot(const MemorySlot &slot, OpBuilder &builder,
                                                      TestMultiSlotAlloca allocation) {
  if (allocation->getNumResults() <= 1) {
    eraseOp(allocation, allocation->getNextNode(), builder);
    return std::nullopt;
  }
  dosk::SmallVector<Value> kept;
  for (OpResult result : allocation->getResults())
    if (result != slot.pointer)
      kept.push_back(result);
  // The caller's place is restored before the erasure below, so that eraseOp can see whether it is
  // the old allocation and move it to the replacement.
  OpBuilder::InsertPoint place = builder.saveInsertionPoint();
  builder.setInsertionPoint(allocation);
  auto replacement = TestMultiSlotAlloca::create(builder, allocation.getLoc(), ValueRange(kept).getTypes());
  builder.restoreInsertionPoint(place);
  // The remaining results move up: without the second of three, the third becomes result 1. Slots
  // taken from the old allocation then point to erased results, so ask the returned allocation for
  // its slots again.
  for (size_t i = 0; i < kept.size(); ++i)
    kept[i].replaceAllUsesWith(replacement->getResult(static_cast<unsigned>(i)));
  // Uses of the slot's own pointer aren't redirected, so they must be gone by now.
  eraseOp(allocation, replacement, builder);
  return replacement;
}

std::optional<PromotableAllocationOpInterface> TestMultiSlotAlloca::handlePromotionComplete(
    const MemorySlot &slot, Value defaultValue, OpBuilder &builder) {
  if (Operation *definition = defaultValue.getDefiningOp(); definition && defaultValue.use_empty())
    eraseOp(definition, definition->getNextNode(), builder);
  if (std::optional<TestMultiSlotAlloca> rest = withoutSlot(slot, builder, *this))
    return cast<PromotableAllocationOpInterface>(rest->getOperation());
  return std::nullopt;
}

dosk::SmallVector<DestructurableMemorySlot, 1> TestMultiSlotAlloca::getDestructurableSlots() {
  dosk::SmallVector<DestructurableMemorySlot, 1> slots;
  // Results whose type has no parts are left out. Unlike in getPromotableSlots, the slot gets the
  // whole type of the result, not its element type.
  for (OpResult result : (*this)->getResults())
    if (auto type = dyn_cast<DestructurableTypeInterface>(result.getType()))
      if (std::optional<dosk::MapVector<Attribute, Type>> parts = type.getSubelementIndexMap())
        slots.push_back({{result, result.getType()}, std::move(*parts)});
  return slots;
}

dosk::MapVector<Attribute, MemorySlot> TestMultiSlotAlloca::destructure(
    const DestructurableMemorySlot &slot, const dosk::SmallPtrSetImpl<Attribute> &usedIndices,
    OpBuilder &builder, dosk::SmallVectorImpl<DestructurableAllocationOpInterface> &created) {
  OpBuilder::InsertionGuard guard(builder);
  builder.setInsertionPointAfter(*this);
  dosk::MapVector<Attribute, MemorySlot> parts;
  for (Attribute index : usedIndices) {
    // An index that the slot doesn't have is skipped, so the map can have fewer entries than
    // `usedIndices`.
    Type type = slot.subelementTypes.lookup(index);
    if (!type)
      continue;
    auto allocation =
        TestMultiSlotAlloca::create(builder, getLoc(), TypeRange(Type(MemRefType::get({}, type))));
    created.push_back(cast<DestructurableAllocationOpInterface>(allocation.getOperation()));
    parts.insert({index, MemorySlot{allocation->getResult(0), type}});
  }
  return parts;
}

std::optional<DestructurableAllocationOpInterface> TestMultiSlotAlloca::handleDestructuringComplete(
    const DestructurableMemorySlot &slot, OpBuilder &builder) {
  if (std::optional<TestMultiSlotAlloca> rest = withoutSlot(slot, builder, *this))
    return cast<DestructurableAllocationOpInterface>(rest->getOperation());
  return std::nullopt;
}

// Operations that take a pointer to a slot and return further pointers to it.

void appendSlotAliases(Operation *op, OpOperand &use, dosk::SmallVectorImpl<MemorySlot> &aliases) {
  if (use.get() != op->getOperand(0))
    return;
  // Each alias takes its element type from its own result, which can differ from that of the
  // original slot.
  for (OpResult result : op->getResults())
    aliases.push_back({result, getElementTypeOrSelf(result.getType())});
}

// Never refuses. If the results have no uses, nothing is added to the list.
bool blockOnResults(Operation *op, dosk::SmallVectorImpl<OpOperand *> &newBlockingUses) {
  for (OpResult result : op->getResults())
    for (OpOperand &use : result.getUses())
      newBlockingUses.push_back(&use);
  return true;
}

Value castTo(Operation *op, Type type, ValueRange values, OpBuilder &builder) {
  return UnrealizedConversionCastOp::create(builder, op->getLoc(), TypeRange(type), values)->getResult(0);
}

// test.slot_tracker: creates an operation for each value that was stored in the slot.

bool TestSlotTracker::canUsesBeRemoved(const dosk::SmallPtrSetImpl<OpOperand *> &blockingUses,
                                       dosk::SmallVectorImpl<OpOperand *> &, const DataLayout &) {
  // The size is checked first, since an empty set has no first element to read. The single use
  // must be of the pointer, the first operand.
  return blockingUses.size() == 1 && (*blockingUses.begin())->get() == (*this)->getOperand(0);
}
void TestSlotTracker::visitReplacedValues(dosk::ArrayRef<std::pair<Operation *, Value>> definitions,
                                          OpBuilder &builder) {
  for (auto [definition, value] : definitions) {
    // Each record goes right behind the operation paired with the value, not to the tracker's
    // position. Two stored values give two records, both with the tracker's name and location.
    builder.setInsertionPointAfter(definition);
    TestTrackedValue::create(builder, getLoc(), value, getNameAttr());
  }
}

}  // namespace test
