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

/// One slot, all names of it, and the operations that must do without them.
class SlotPromotion {
public:
  SlotPromotion(PromotableAllocationOpInterface allocation, const MemorySlot &slot)
      : allocation(allocation), slot(slot), builder(allocation) {
    names.emplace(slot.pointer, Name{slot, nullptr, nullptr});
  }

  /// Asks everybody and changes nothing.
  bool isPossible() {
    const DataLayout layout = DataLayout::closest(allocation);
    for (OpOperand &use : slot.pointer.getUses())
      if (!block(use, allocation))
        return false;
    // Who is found on the way stands further down.
    for (auto &[op, uses] : users) {
      findAliases(op, uses);
      dosk::SmallVector<OpOperand *> more;
      if (!canDoWithout(op, uses, more, layout))
        return false;
      for (OpOperand *use : more)
        if (!block(*use, op))
          return false;
    }
    return true;
  }

  /// The allocation that remains, if one does.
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
    while (!erased.empty()) {
      erased.back()->erase();
      erased.pop_back();
    }
    // Not every name that was stored to needs to know what was there before.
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
  struct Name {
    MemorySlot slot;
    /// The use that made this one out of another; null for the allocation's own.
    OpOperand *use;
    const Name *original;
  };

  /// Notes a use that has to go, if it comes after an operation in its block.
  bool block(OpOperand &use, Operation *previous) {
    Operation *owner = use.getOwner();
    if (owner->getBlock() != previous->getBlock() || !previous->isBeforeInBlock(owner))
      return false;
    users[owner].insert(&use);
    return true;
  }

  const Name *findName(const Uses &uses) const {
    for (OpOperand *use : uses)
      if (auto name = names.find(use->get()); name != names.end())
        return &name->second;
    return nullptr;
  }

  void findAliases(Operation *op, const Uses &uses) {
    auto aliaser = dyn_cast<PromotableAliaserInterface>(op);
    if (!aliaser)
      return;
    for (OpOperand *use : uses) {
      auto original = names.find(use->get());
      if (original == names.end())
        continue;
      dosk::SmallVector<MemorySlot> aliases;
      aliaser.getPromotableSlotAliases(*use, original->second.slot, aliases);
      for (const MemorySlot &alias : aliases)
        names.emplace(alias.pointer, Name{alias, use, &original->second});
    }
  }

  bool canDoWithout(Operation *op, const Uses &uses, dosk::SmallVectorImpl<OpOperand *> &more,
                    const DataLayout &layout) const {
    if (auto access = dyn_cast<PromotableMemOpInterface>(op)) {
      const Name *name = findName(uses);
      if (!name || !access.canUsesBeRemoved(name->slot, uses, more, layout))
        return false;
      // Where order means nothing, what is stored may be made later, even of what is loaded.
      Value stored = access.getStored(name->slot);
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
    const Name &name = *findName(uses);
    Value before = access.loadsFrom(name.slot) ? getValues(&name).back().second : Value();
    if (Value stored = access.getStored(name.slot)) {
      setValue(&name, stored);
      definitions.emplace_back(op, current);
    }
    return access.removeBlockingUses(name.slot, uses, builder, before);
  }

  /// What those would load who know the slot by this name and by those that it was made from, the
  /// allocation's first. Names may be made from one another without end.
  dosk::SmallVector<std::pair<const Name *, Value>> getValues(const Name *name) {
    dosk::SmallVector<std::pair<const Name *, Value>> values;
    for (; name; name = name->original)
      values.emplace_back(name, Value());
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
  void setValue(const Name *name, Value value) {
    if (name->original) {
      auto values = getValues(name->original);
      for (; name->original; name = name->original, values.pop_back())
        value = getAliaser(*name).projectAliasValueToSlotValue(*name->use, name->original->slot, name->slot,
                                                               value, values.back().second, builder);
    }
    current = value;
  }
  static PromotableAliaserInterface getAliaser(const Name &name) {
    return cast<PromotableAliaserInterface>(name.use->getOwner());
  }

  PromotableAllocationOpInterface allocation;
  MemorySlot slot;
  OpBuilder builder;
  std::unordered_map<Value, Name> names;
  std::map<Operation *, Uses, BlockOrder> users;
  /// What the slot holds at the place that is being worked on; null before anybody needs to know.
  Value current;
  Value defaultValue;
  dosk::SmallVector<std::pair<Operation *, Value>> definitions;
  /// What was made to tell names what they hold.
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
    // Backwards, so that each slot is tried once, whether those behind it are still listed or not.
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
