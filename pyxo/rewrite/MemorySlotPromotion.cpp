#include "pyxo/rewrite/MemorySlotPromotion.h"

#include <algorithm>
#include <map>
#include <unordered_map>

#include "pyxo/interfaces/DataLayout.h"
#include "pyxo/interfaces/PromotableAliaserInterface.h"
#include "pyxo/interfaces/PromotableAllocationOpInterface.h"
#include "pyxo/interfaces/PromotableMemOpInterface.h"
#include "pyxo/interfaces/PromotableOpInterface.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/rewrite/DeadOperations.h"

namespace pyxo {

namespace {

using Uses = dosk::SmallPtrSetImpl<OpOperand *>;

struct BlockOrder {
  bool operator()(Operation *a, Operation *b) const { return a != b && a->isBeforeInBlock(b); }
};

/// The promotion of one memory slot, with all aliases of its pointer and all operations that use them. A slot
/// is memory for one value, reached by a pointer.
class SlotPromotion {
public:
  SlotPromotion(PromotableAllocationOpInterface allocation, const MemorySlot &slot)
      : allocation(allocation), slot(slot), builder(allocation) {
    pointers.emplace(slot.pointer, Pointer{slot, nullptr, nullptr});
  }

  /// Returns whether all users can work without the slot. Changes nothing.
  bool isPossible() {
    const DataLayout layout = DataLayout::closest(allocation);
    for (OpOperand &use : slot.pointer.getUses())
      if (!addBlockingUse(use, allocation))
        return false;
    // The loop also visits the users that it adds to the map, since they come later in the block.
    for (auto &[op, uses] : users) {
      findAliases(op, uses);
      dosk::SmallVector<OpOperand *> more;
      if (!canRemoveUses(op, uses, more, layout))
        return false;
      for (OpOperand *use : more)
        if (!addBlockingUse(*use, op))
          return false;
    }
    return true;
  }

  /// Removes the slot. Returns the allocation, unless it was erased.
  std::optional<PromotableAllocationOpInterface> run() {
    dosk::SmallVector<Operation *> erased;
    dosk::SmallVector<PromotableOpInterface> observers;
    for (auto &[op, uses] : users) {
      builder.setInsertionPoint(op);
      if (auto promotable = dyn_cast<PromotableOpInterface>(op);
          promotable && promotable.requiresReplacedValues())
        observers.push_back(promotable);
      if (removeUses(op, uses) == DeletionKind::Delete)
        erased.push_back(op);
    }
    for (PromotableOpInterface observer : observers)
      observer.visitReplacedValues(definitions, builder);
    for (size_t i = erased.size(); i-- > 0;)
      erased[i]->erase();
    // Erases the operations that computed the content of an alias, if nothing uses their results.
    while (!projected.empty()) {
      Operation *maker = projected.back();
      projected.erase(maker);
      if (isOpTriviallyDead(maker))
        maker->erase();
    }
    builder.setInsertionPoint(allocation);
    return allocation.handlePromotionComplete(slot, defaultValue, builder);
  }

private:
  struct Pointer {
    MemorySlot slot;
    /// The operand from which the alias was created. Null for the pointer of the allocation itself.
    OpOperand *use;
    const Pointer *original;
  };

  /// Adds a use that must be removed. Fails unless its user comes after `previous` in the same block.
  bool addBlockingUse(OpOperand &use, Operation *previous) {
    Operation *owner = use.getOwner();
    if (owner->getBlock() != previous->getBlock() || !previous->isBeforeInBlock(owner))
      return false;
    users[owner].insert(&use);
    return true;
  }

  const Pointer *findPointer(const Uses &uses) const {
    for (OpOperand *use : uses)
      if (auto pointer = pointers.find(use->get()); pointer != pointers.end())
        return &pointer->second;
    return nullptr;
  }

  void findAliases(Operation *op, const Uses &uses) {
    auto aliaser = dyn_cast<PromotableAliaserInterface>(op);
    if (!aliaser)
      return;
    for (OpOperand *use : uses) {
      auto original = pointers.find(use->get());
      if (original == pointers.end())
        continue;
      dosk::SmallVector<MemorySlot> aliases;
      aliaser.getPromotableSlotAliases(*use, original->second.slot, aliases);
      for (const MemorySlot &alias : aliases)
        pointers.emplace(alias.pointer, Pointer{alias, use, &original->second});
    }
  }

  bool canRemoveUses(Operation *op, const Uses &uses, dosk::SmallVectorImpl<OpOperand *> &more,
                     const DataLayout &layout) const {
    if (auto access = dyn_cast<PromotableMemOpInterface>(op)) {
      const Pointer *pointer = findPointer(uses);
      if (!pointer || !access.canUsesBeRemoved(pointer->slot, uses, more, layout))
        return false;
      // In a graph region, the stored value may be defined later, even from the loaded one. Such a slot can't
      // be promoted.
      Value stored = access.getStored(pointer->slot);
      Operation *definition = stored ? stored.getDefiningOp() : nullptr;
      return !definition || definition->getBlock() != op->getBlock() || definition->isBeforeInBlock(op);
    }
    auto promotable = dyn_cast<PromotableOpInterface>(op);
    return promotable && promotable.canUsesBeRemoved(uses, more, layout);
  }

  DeletionKind removeUses(Operation *op, const Uses &uses) {
    auto access = dyn_cast<PromotableMemOpInterface>(op);
    if (!access)
      return cast<PromotableOpInterface>(op).removeBlockingUses(uses, builder);
    const Pointer &pointer = *findPointer(uses);
    Value before = access.loadsFrom(pointer.slot) ? getValues(&pointer).back().second : Value();
    if (Value stored = access.getStored(pointer.slot)) {
      setValue(&pointer, stored);
      definitions.emplace_back(op, current);
    }
    return access.removeBlockingUses(pointer.slot, uses, builder, before);
  }

  /// The current content of the slot, as seen through each alias on the way from the allocation's pointer to
  /// `pointer`. Uses loops, because the chain of aliases can be very long.
  dosk::SmallVector<std::pair<const Pointer *, Value>> getValues(const Pointer *pointer) {
    dosk::SmallVector<std::pair<const Pointer *, Value>> values;
    for (; pointer; pointer = pointer->original)
      values.emplace_back(pointer, Value());
    std::reverse(values.begin(), values.end());
    Value value = values.front().second = getSlotValue();
    for (auto &[alias, known] : values) {
      if (!alias->original)
        continue;
      known = getAliaser(*alias).projectSlotValueToAliasValue(*alias->use, alias->original->slot, alias->slot,
                                                              value, builder);
      if (Operation *maker = known.getDefiningOp(); maker && known != value)
        projected.insert(maker);
      value = known;
    }
    return values;
  }
  Value getSlotValue() {
    if (!current) {
      OpBuilder::InsertionGuard guard(builder);
      builder.setInsertionPoint(allocation);
      current = defaultValue = allocation.getDefaultValue(slot, builder);
    }
    return current;
  }
  void setValue(const Pointer *pointer, Value value) {
    if (pointer->original) {
      auto values = getValues(pointer->original);
      for (; pointer->original; pointer = pointer->original, values.pop_back())
        value = getAliaser(*pointer).projectAliasValueToSlotValue(
            *pointer->use, pointer->original->slot, pointer->slot, value, values.back().second, builder);
    }
    current = value;
  }
  static PromotableAliaserInterface getAliaser(const Pointer &pointer) {
    return cast<PromotableAliaserInterface>(pointer.use->getOwner());
  }

  PromotableAllocationOpInterface allocation;
  MemorySlot slot;
  OpBuilder builder;
  std::unordered_map<Value, Pointer> pointers;
  std::map<Operation *, Uses, BlockOrder> users;
  /// The content of the slot at the operation that is being processed. Null until an operation needs it.
  Value current;
  Value defaultValue;
  dosk::SmallVector<std::pair<Operation *, Value>> definitions;
  /// The operations that were created to compute the content of aliases.
  dosk::SetVector<Operation *> projected;
};

}  // namespace

size_t promoteMemorySlots(Operation *root) {
  dosk::SmallVector<PromotableAllocationOpInterface> allocations;
  root->walk([&](Operation *op) {
    if (auto allocation = dyn_cast<PromotableAllocationOpInterface>(op))
      allocations.push_back(allocation);
  });

  size_t promoted = 0;
  for (std::optional<PromotableAllocationOpInterface> allocation : allocations) {
    // In reverse order, so that the indices of the other slots stay valid if a promoted slot leaves the list.
    for (size_t i = allocation->getPromotableSlots().size(); allocation && i-- > 0;) {
      dosk::SmallVector<MemorySlot, 1> slots = allocation->getPromotableSlots();
      if (i >= slots.size())
        continue;
      SlotPromotion promotion(*allocation, slots[i]);
      if (!promotion.isPossible())
        continue;
      allocation = promotion.run();
      ++promoted;
    }
  }
  return promoted;
}

}  // namespace pyxo
