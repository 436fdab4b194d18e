#include "pyxo/ir/StorageUniquer.h"

#include <mutex>
#include <unordered_map>
#include <vector>

#include "pyxo/ir/PointerMap.h"

namespace pyxo {

namespace {

/// The values of one class: an open-addressing table of hashes and storages, with the memory that they lie in.
class ParametricTable {
public:
  using BaseStorage = StorageUniquer::BaseStorage;

  explicit ParametricTable(void (*destroy)(BaseStorage *)) : destroy(destroy) {}
  ~ParametricTable() {
    if (!destroy)
      return;
    for (const Slot &slot : slots)
      if (slot.storage)
        destroy(slot.storage);
  }

  BaseStorage *getOrCreate(size_t hash, dosk::function_ref<bool(const BaseStorage *)> isEqual,
                           dosk::function_ref<BaseStorage *(StorageUniquer::StorageAllocator &)> construct) {
    size_t slot = hash & (slots.size() - 1);
    for (; slots[slot].storage; slot = next(slot))
      if (slots[slot].hash == hash && isEqual(slots[slot].storage))
        return slots[slot].storage;

    BaseStorage *storage = construct(allocator);
    if ((count + 1) * 4 > slots.size() * 3)
      grow();
    insert(hash, storage);
    return storage;
  }

  std::mutex mutex;
  StorageUniquer::StorageAllocator allocator;

private:
  struct Slot {
    size_t hash = 0;
    BaseStorage *storage = nullptr;
  };

  size_t next(size_t slot) const { return (slot + 1) & (slots.size() - 1); }
  void insert(size_t hash, BaseStorage *storage) {
    size_t slot = hash & (slots.size() - 1);
    while (slots[slot].storage)
      slot = next(slot);
    slots[slot] = {hash, storage};
    ++count;
  }
  void grow() {
    std::vector<Slot> old(slots.size() * 2);
    old.swap(slots);
    count = 0;
    for (const Slot &slot : old)
      if (slot.storage)
        insert(slot.hash, slot.storage);
  }

  void (*destroy)(BaseStorage *);
  std::vector<Slot> slots = std::vector<Slot>(16);
  size_t count = 0;
};

}  // namespace

struct StorageUniquer::Impl {
  /// By the address of the class's identity.
  detail::PointerMap<ParametricTable *> tables;
  detail::PointerMap<BaseStorage *> singletons;
  std::vector<std::unique_ptr<ParametricTable>> ownedTables;
  StorageAllocator singletonAllocator;
  bool isThreaded = false;

  ParametricTable &getTable(TypeID id) {
    ParametricTable **table = tables.find(id.getAsOpaquePointer());
    return table ? **table : addTable(id, nullptr);
  }
  ParametricTable &addTable(TypeID id, DestroyFn destroy) {
    auto [entry, isNew] = tables.insert(id.getAsOpaquePointer(), nullptr);
    if (isNew) {
      ownedTables.push_back(std::make_unique<ParametricTable>(destroy));
      *entry = ownedTables.back().get();
    }
    return **entry;
  }
};

StorageUniquer::StorageUniquer() : impl(std::make_unique<Impl>()) {}
StorageUniquer::~StorageUniquer() = default;

void StorageUniquer::enableThreading(bool enable) { impl->isThreaded = enable; }

void StorageUniquer::registerParametricStorageTypeImpl(TypeID id, DestroyFn destroy) { impl->addTable(id, destroy); }

void StorageUniquer::registerSingletonImpl(TypeID id, dosk::function_ref<BaseStorage *(StorageAllocator &)> construct) {
  auto [entry, isNew] = impl->singletons.insert(id.getAsOpaquePointer(), nullptr);
  if (isNew)
    *entry = construct(impl->singletonAllocator);
}

bool StorageUniquer::isParametricStorageInitialized(TypeID id) const {
  return impl->tables.find(id.getAsOpaquePointer()) != nullptr;
}
bool StorageUniquer::isSingletonStorageInitialized(TypeID id) const {
  return impl->singletons.find(id.getAsOpaquePointer()) != nullptr;
}

StorageUniquer::BaseStorage *StorageUniquer::getParametricStorageTypeImpl(
    TypeID id, size_t hash, dosk::function_ref<bool(const BaseStorage *)> isEqual,
    dosk::function_ref<BaseStorage *(StorageAllocator &)> construct) {
  ParametricTable &table = impl->getTable(id);
  if (!impl->isThreaded)
    return table.getOrCreate(hash, isEqual, construct);
  std::lock_guard lock(table.mutex);
  return table.getOrCreate(hash, isEqual, construct);
}

StorageUniquer::BaseStorage *StorageUniquer::getSingletonImpl(TypeID id) const {
  BaseStorage *const *storage = impl->singletons.find(id.getAsOpaquePointer());
  assert(storage && "the class is not registered in this context");
  return *storage;
}

dosk::LogicalResult StorageUniquer::mutateImpl(TypeID id, BaseStorage *,
                                               dosk::function_ref<dosk::LogicalResult(StorageAllocator &)> change) {
  ParametricTable &table = impl->getTable(id);
  if (!impl->isThreaded)
    return change(table.allocator);
  std::lock_guard lock(table.mutex);
  return change(table.allocator);
}

}  // namespace pyxo
