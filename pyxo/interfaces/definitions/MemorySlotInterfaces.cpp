#include "pyxo/interfaces/definitions/Definitions.h"

void defineMemorySlotInterfaces(generator::InterfaceSet &interfaces) {
  interfaces
      .op("pyxo::PromotableAllocationOpInterface", "An allocation whose memory can be replaced by values.")
      .include("pyxo/interfaces/MemorySlot.h")
      .method("dosk::SmallVector<MemorySlot, 1>", "getPromotableSlots")
      .method("Value", "getDefaultValue", {{"const MemorySlot &", "slot"}, {"OpBuilder &", "builder"}})
      .says("What a load gives before anything was stored.")
      .method("void", "handleBlockArgument",
              {{"const MemorySlot &", "slot"}, {"BlockArgument", "argument"}, {"OpBuilder &", "builder"}})
      .says("A block argument now carries the value of the slot.")
      .method("std::optional<PromotableAllocationOpInterface>", "handlePromotionComplete",
              {{"const MemorySlot &", "slot"}, {"Value", "defaultValue"}, {"OpBuilder &", "builder"}})
      .says(
          "Gives up the slot. The answer is the allocation that remains, if one does; the default value may "
          "be null.");

  interfaces
      .op("pyxo::DestructurableAllocationOpInterface",
          "An allocation that can be split into one for each part of it.")
      .include("pyxo/interfaces/MemorySlot.h")
      .method("dosk::SmallVector<DestructurableMemorySlot, 1>", "getDestructurableSlots")
      .method("dosk::MapVector<Attribute, MemorySlot>", "destructure",
              {{"const DestructurableMemorySlot &", "slot"},
               {"const dosk::SmallPtrSetImpl<Attribute> &", "usedIndices"},
               {"OpBuilder &", "builder"},
               {"dosk::SmallVectorImpl<DestructurableAllocationOpInterface> &", "created"}})
      .says("Makes an allocation for each used part.")
      .method("std::optional<DestructurableAllocationOpInterface>", "handleDestructuringComplete",
              {{"const DestructurableMemorySlot &", "slot"}, {"OpBuilder &", "builder"}})
      .says("Gives up the slot. The answer is the allocation that remains, if one does.");

  interfaces.op("pyxo::PromotableOpInterface", "An operation that need not stand in the way of a promotion.")
      .include("pyxo/interfaces/MemorySlot.h")
      .forward("class DataLayout")
      .method("bool", "canUsesBeRemoved",
              {{"const dosk::SmallPtrSetImpl<OpOperand *> &", "blockingUses"},
               {"dosk::SmallVectorImpl<OpOperand *> &", "newBlockingUses"},
               {"const DataLayout &", "layout"}})
      .says("Whether it can do without the uses, once the new ones that it names are gone too.")
      .method("DeletionKind", "removeBlockingUses",
              {{"const dosk::SmallPtrSetImpl<OpOperand *> &", "blockingUses"}, {"OpBuilder &", "builder"}})
      .method("bool", "requiresReplacedValues")
      .says("Whether it wants to see what was stored in the slot.")
      .byDefault("false")
      .method("void", "visitReplacedValues",
              {{"dosk::ArrayRef<std::pair<Operation *, Value>>", "definitions"}, {"OpBuilder &", "builder"}})
      .says("The operations that stored, with the values.")
      .byDefault("");

  interfaces.op("pyxo::PromotableMemOpInterface", "An operation that reads or writes a slot.")
      .include("pyxo/interfaces/MemorySlot.h")
      .forward("class DataLayout")
      .method("bool", "loadsFrom", {{"const MemorySlot &", "slot"}})
      .method("Value", "getStored", {{"const MemorySlot &", "slot"}})
      .says("The value that it writes; null when it writes none.")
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
      .says("Takes the value that the slot has here in place of a load.");

  interfaces
      .op("pyxo::PromotableAliaserInterface",
          "An operation that gives a slot a second name, perhaps of another type.")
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
      .says("What the alias holds while the slot holds a value.")
      .byDefault("slotValue")
      .method("Value", "projectAliasValueToSlotValue",
              {{"OpOperand &", "use"},
               {"const MemorySlot &", "slot"},
               {"const MemorySlot &", "alias"},
               {"Value", "aliasValue"},
               {"Value", "reachingDefinition"},
               {"OpBuilder &", "builder"}})
      .says("What the slot holds once a value was written to the alias.")
      .byDefault("aliasValue")
      .verifiedBy("detail::verifyPromotableAliaser");
}
