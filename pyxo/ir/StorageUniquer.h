#pragma once

#include <memory>
#include <mutex>
#include <type_traits>
#include <vector>

#include "dosk/BumpAllocator.h"
#include "dosk/Function.h"
#include "dosk/Hashing.h"
#include "dosk/Result.h"
#include "pyxo/ir/PointerMap.h"
#include "pyxo/ir/TypeID.h"

namespace pyxo {

/// Stores each distinct attribute or type once, as long as the context exists.
///
/// A storage class derives from `BaseStorage` and defines `KeyTy`, `operator==(const KeyTy &)`,
/// `hashKey(const KeyTy &)` and `construct(StorageAllocator &, KeyTy &&)`.
class PYXO_EXPORT StorageUniquer {
public:
  class BaseStorage {
  protected:
    BaseStorage() = default;
  };

  /// Memory that exists as long as the context. `copyInto` copies an array or a string into this memory.
  using StorageAllocator = dosk::BumpAllocator;

  StorageUniquer();
  ~StorageUniquer();

  /// Makes lookups and insertions safe for several threads. Off by default, so that a single thread doesn't
  /// pay for locks.
  void enableThreading(bool enable) { isThreaded = enable; }

  template <class Storage>
  void registerParametricStorageType(TypeID id) {
    if constexpr (std::is_trivially_destructible_v<Storage>)
      addTable(id, nullptr);
    else
      addTable(id, [](BaseStorage *storage) { static_cast<Storage *>(storage)->~Storage(); });
  }

  /// Returns the storage whose key is made from `arguments`. If there is none, creates it, and calls
  /// `initialize` before other threads can see it. Null if `registerParametricStorageType` wasn't called.
  template <class Storage, class... Args>
  Storage *get(dosk::function_ref<void(Storage *)> initialize, TypeID id, Args &&...arguments) {
    using Key = typename Storage::KeyTy;
    Key key(std::forward<Args>(arguments)...);
    size_t hash = static_cast<size_t>(Storage::hashKey(key));
    Table **known = tables.find(id.getAsOpaquePointer());
    if (!known)
      return nullptr;
    Table &table = **known;
    std::unique_lock lock = guard(table);
    auto isEqual = [&key](const BaseStorage *existing) {
      return static_cast<const Storage &>(*existing) == key;
    };
    Table::Slot &slot = table.find(hash, isEqual);
    if (slot.storage)
      return static_cast<Storage *>(slot.storage);
    Storage *storage = Storage::construct(table.allocator, std::move(key));
    initialize(storage);
    table.fill(slot, hash, storage);
    return storage;
  }

  /// Changes the mutable part of a storage. The key can't be changed.
  template <class Storage, class... Args>
  dosk::LogicalResult mutateImpl(TypeID id, Storage *storage, Args &&...arguments) {
    Table &table = **tables.find(id.getAsOpaquePointer());
    std::unique_lock lock = guard(table);
    return storage->mutate(table.allocator, std::forward<Args>(arguments)...);
  }

private:
  using DestroyFn = void (*)(BaseStorage *);

  /// The storages of one class: a hash table with open addressing, and the memory of the storages.
  class PYXO_EXPORT Table {
  public:
    explicit Table(DestroyFn destroy) : destroy(destroy) {}
    ~Table();

    struct Slot {
      size_t hash = 0;
      BaseStorage *storage = nullptr;
    };
    /// The slot of the matching storage, or the empty slot where it can be added.
    template <class IsEqual>
    Slot &find(size_t hash, IsEqual isEqual) {
      size_t slot = hash & (slots.size() - 1);
      while (slots[slot].storage && !(slots[slot].hash == hash && isEqual(slots[slot].storage)))
        slot = (slot + 1) & (slots.size() - 1);
      return slots[slot];
    }
    void fill(Slot &slot, size_t hash, BaseStorage *storage) {
      slot = {hash, storage};
      if (++count * 2 > slots.size())
        grow();
    }

    std::mutex mutex;
    StorageAllocator allocator;

  private:
    void grow();

    DestroyFn destroy;
    std::vector<Slot> slots = std::vector<Slot>(16);
    size_t count = 0;
  };

  std::unique_lock<std::mutex> guard(Table &table) {
    return isThreaded ? std::unique_lock(table.mutex) : std::unique_lock<std::mutex>();
  }
  void addTable(TypeID id, DestroyFn destroy);

  /// Maps the address in the TypeID of each class to the table of the class.
  detail::PointerMap<Table *> tables;
  std::vector<std::unique_ptr<Table>> ownedTables;
  bool isThreaded = false;
};

}  // namespace pyxo
