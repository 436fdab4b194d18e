/*
 * Registers the interfaces for replacing memory slots by values and for splitting slots into
 * parts. An allocation offers its slots, and the operations that use a slot are asked whether
 * their uses can go. Only then are the uses removed and the allocation told that the work is
 * complete. The questions take no builder and the steps that change code do, which keeps the two
 * phases apart: a refusal must come before anything is changed.
 */
#include "pyxo/interfaces/definitions/Definitions.h"

void defineMemorySlotInterfaces(generator::InterfaceSet &interfaces) {
  // `defaultValue` has to be tested for null before it is used, for example to erase it when
  // nothing needs it. The operation may be gone or replaced after `handlePromotionComplete`, so
  // callers must go on with the returned allocation and not with the old one.
  interfaces
      .op("pyxo::PromotableAllocationOpInterface", "An allocation whose memory can be replaced by values.")
      .include("pyxo/interfaces/MemorySlot.h")
      .method("dosk::SmallVector<MemorySlot, 1>", "getPromotableSlots")
      .method("Value", "getDefaultValue", {{"const MemorySlot &", "slot"}, {"OpBuilder &", "builder"}})
      .says("The value that a load returns before anything is stored.")
      .method("void", "handleBlockArgument",
              {{"const MemorySlot &", "slot"}, {"BlockArgument", "argument"}, {"OpBuilder &", "builder"}})
      .says("Called when a block argument is added that carries the slot's value.")
      .method("std::optional<PromotableAllocationOpInterface>", "handlePromotionComplete",
              {{"const MemorySlot &", "slot"}, {"Value", "defaultValue"}, {"OpBuilder &", "builder"}})
      .says(
          "Called when values have replaced the slot. Returns the remaining allocation, if there is one. "
          "`defaultValue` may be null.");

  // The returned map leads from the index of a part to its new slot: if a slot has parts 0, 1 and
  // 2 and only 0 and 2 are used, it has two entries. A MapVector keeps the order of insertion, but
  // a pointer set like `usedIndices` has no stable order. An implementation should therefore walk
  // the parts of the slot and test each for membership, or the output can differ between runs.
  interfaces
      .op("pyxo::DestructurableAllocationOpInterface",
          "An allocation that can be split into one allocation for each part.")
      .include("pyxo/interfaces/MemorySlot.h")
      .method("dosk::SmallVector<DestructurableMemorySlot, 1>", "getDestructurableSlots")
      .method("dosk::MapVector<Attribute, MemorySlot>", "destructure",
              {{"const DestructurableMemorySlot &", "slot"},
               {"const dosk::SmallPtrSetImpl<Attribute> &", "usedIndices"},
               {"OpBuilder &", "builder"},
               {"dosk::SmallVectorImpl<DestructurableAllocationOpInterface> &", "created"}})
      .says("Creates an allocation for each part that is used.")
      .method("std::optional<DestructurableAllocationOpInterface>", "handleDestructuringComplete",
              {{"const DestructurableMemorySlot &", "slot"}, {"OpBuilder &", "builder"}})
      .says("Removes the slot. Returns the remaining allocation, if there is one.");

  // Uses added to `newBlockingUses` have to be removable as well, so one yes can still end in a
  // refusal further on. An operation that can only vanish along with its users adds the uses of
  // its own results there. Overriding `visitReplacedValues` alone has no effect as long as
  // `requiresReplacedValues` returns its default of false.
  interfaces.op("pyxo::PromotableOpInterface", "An operation that uses a slot, and can let it be promoted.")
      .include("pyxo/interfaces/MemorySlot.h")
      .forward("class DataLayout")
      .method("bool", "canUsesBeRemoved",
              {{"const dosk::SmallPtrSetImpl<OpOperand *> &", "blockingUses"},
               {"dosk::SmallVectorImpl<OpOperand *> &", "newBlockingUses"},
               {"const DataLayout &", "layout"}})
      .says("Whether the uses can be removed. The operation may add uses that must be removed as well.")
      .method("DeletionKind", "removeBlockingUses",
              {{"const dosk::SmallPtrSetImpl<OpOperand *> &", "blockingUses"}, {"OpBuilder &", "builder"}})
      .method("bool", "requiresReplacedValues")
      .says("Whether `visitReplacedValues` should be called.")
      .byDefault("false")
      .method("void", "visitReplacedValues",
              {{"dosk::ArrayRef<std::pair<Operation *, Value>>", "definitions"}, {"OpBuilder &", "builder"}})
      .says("Gets the operations that stored into the slot, with the stored values.")
      .byDefault("");

  // Unlike in PromotableOpInterface, the methods take the slot, because an operation can touch
  // several and the answer may differ for each. Loading and storing are separate questions, as one
  // operation may do both. `reachingDefinition` is the value from before this operation, so a
  // load's results are replaced by it.
  interfaces.op("pyxo::PromotableMemOpInterface", "An operation that reads or writes a slot.")
      .include("pyxo/interfaces/MemorySlot.h")
      .forward("class DataLayout")
      .method("bool", "loadsFrom", {{"const MemorySlot &", "slot"}})
      .method("Value", "getStored", {{"const MemorySlot &", "slot"}})
      .says("The stored value. Null if the operation doesn't store.")
      .method("bool", "canUsesBeRemoved",
              {{"const MemorySlot &", "slot"},
               {"const dosk::SmallPtrSetImpl<OpOperand *> &", "blockingUses"},
               {"dosk::SmallVectorImpl<OpOperand *> &", "newBlockingUses"},
               {"const DataLayout &", "layout"}})
      .method("DeletionKind", "removeBlockingUses",
              {{"const MemorySlot &", "slot"},
               {"const dosk::SmallPtrSetImpl<OpOperand *> &", "blockingUses"},
               {"OpBuilder &", "builder"},
               {"Value", "reachingDefinition"}})
      .says("Replaces a load by the value that the slot has at this point.");

  // The two projections must be inverse to each other where the alias covers the whole slot. The
  // defaults pass the value through unchanged, which fits only an alias of the same type: an f32
  // view of an i32 slot needs a bitcast in both directions. The second default also ignores
  // `reachingDefinition`. If an alias covers only the low 32 bits of a 64-bit slot, a store must
  // take the upper 32 bits from there, or they are lost.
  interfaces
      .op("pyxo::PromotableAliaserInterface",
          "An operation whose result points to a slot, possibly as another type.")
      .include("pyxo/interfaces/MemorySlot.h")
      .method("void", "getPromotableSlotAliases",
              {{"OpOperand &", "use"},
               {"const MemorySlot &", "slot"},
               {"dosk::SmallVectorImpl<MemorySlot> &", "aliases"}})
      .method("Value", "projectSlotValueToAliasValue",
              {{"OpOperand &", "use"},
               {"const MemorySlot &", "slot"},
               {"const MemorySlot &", "alias"},
               {"Value", "slotValue"},
               {"OpBuilder &", "builder"}})
      .says("Computes the alias's value from the slot's value.")
      .byDefault("slotValue")
      .method("Value", "projectAliasValueToSlotValue",
              {{"OpOperand &", "use"},
               {"const MemorySlot &", "slot"},
               {"const MemorySlot &", "alias"},
               {"Value", "aliasValue"},
               {"Value", "reachingDefinition"},
               {"OpBuilder &", "builder"}})
      .says("Computes the slot's value after a store to the alias.")
      .byDefault("aliasValue")
      .verifiedBy("detail::verifyPromotableAliaser");
}
