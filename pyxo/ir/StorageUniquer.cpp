/*
 * Creates, doubles and destroys the tables behind the templates in the header. A class must be
 * registered through `addTable` before its storages can be created or changed.
 */
#include "pyxo/ir/StorageUniquer.h"

namespace pyxo {

StorageUniquer::StorageUniquer() = default;
StorageUniquer::~StorageUniquer() = default;

StorageUniquer::Table::~Table() {
  if (!destroy)
    return;
  for (const Slot &slot : slots)
    if (slot.storage)
      destroy(slot.storage);
}

void StorageUniquer::Table::grow() {
  std::vector<Slot> old(slots.size() * 2);
  old.swap(slots);
  // A slot's index depends on the table size, so entries are placed anew. They are distinct, so
  // none needs comparing.
  for (const Slot &slot : old)
    if (slot.storage)
      find(slot.hash, [](const BaseStorage *) { return false; }) = slot;
}

void StorageUniquer::addTable(TypeID id, DestroyFn destroy) {
  if (tables.find(id.getAsOpaquePointer()))
    return;
  ownedTables.push_back(std::make_unique<Table>(destroy));
  tables.insert(id.getAsOpaquePointer(), ownedTables.back().get());
}

}  // namespace pyxo
