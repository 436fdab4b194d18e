#pragma once

#include <memory>
#include <type_traits>

#include "dosk/BumpAllocator.h"
#include "dosk/Function.h"
#include "dosk/Hashing.h"
#include "dosk/Result.h"
#include "pyxo/ir/TypeID.h"

namespace pyxo {

/// Keeps one record for each distinct value of an attribute or type class, for the life of the context.
///
/// A storage class derives from `BaseStorage` and defines `KeyTy`, `operator==(const KeyTy &)`,
/// `hashKey(const KeyTy &)` and `construct(StorageAllocator &, KeyTy &&)`.
class PYXO_EXPORT StorageUniquer {
public:
  class BaseStorage {
  protected:
    BaseStorage() = default;
  };

  /// Memory that lives as long as the context; arrays and text given to it are copied.
  using StorageAllocator = dosk::BumpAllocator;

  StorageUniquer();
  ~StorageUniquer();

  /// Makes lookups and insertions safe for several threads. Off until asked for: a single thread pays nothing.
  void enableThreading(bool enable);

  template <class Storage>
  void registerParametricStorageType(TypeID id) {
    if constexpr (std::is_trivially_destructible_v<Storage>)
      registerParametricStorageTypeImpl(id, nullptr);
    else
      registerParametricStorageTypeImpl(id, [](BaseStorage *storage) { static_cast<Storage *>(storage)->~Storage(); });
  }

  /// A class without parameters has its one storage from registration on.
  template <class Storage>
  void registerSingletonStorageType(TypeID id, dosk::function_ref<void(Storage *)> initialize) {
    registerSingletonImpl(id, [&](StorageAllocator &allocator) -> BaseStorage * {
      Storage *storage = new (allocator.allocate(sizeof(Storage), alignof(Storage))) Storage();
      initialize(storage);
      return storage;
    });
  }

  bool isParametricStorageInitialized(TypeID id) const;
  bool isSingletonStorageInitialized(TypeID id) const;

  /// The storage equal to the key made of `arguments`; a new one is initialised before anyone else sees it.
  template <class Storage, class... Args>
  Storage *get(dosk::function_ref<void(Storage *)> initialize, TypeID id, Args &&...arguments) {
    using Key = typename Storage::KeyTy;
    Key key(std::forward<Args>(arguments)...);
    size_t hash = static_cast<size_t>(Storage::hashKey(key));
    auto isEqual = [&key](const BaseStorage *existing) { return static_cast<const Storage &>(*existing) == key; };
    auto construct = [&](StorageAllocator &allocator) -> BaseStorage * {
      Storage *storage = Storage::construct(allocator, std::move(key));
      initialize(storage);
      return storage;
    };
    return static_cast<Storage *>(getParametricStorageTypeImpl(id, hash, isEqual, construct));
  }

  template <class Storage>
  Storage *get(TypeID id) {
    return static_cast<Storage *>(getSingletonImpl(id));
  }

  /// Changes the mutable part of a storage; the key stays as it is.
  template <class Storage, class... Args>
  dosk::LogicalResult mutate(TypeID id, Storage *storage, Args &&...arguments) {
    return mutateImpl(id, storage, [&](StorageAllocator &allocator) {
      return storage->mutate(allocator, std::forward<Args>(arguments)...);
    });
  }

private:
  using DestroyFn = void (*)(BaseStorage *);

  void registerParametricStorageTypeImpl(TypeID id, DestroyFn destroy);
  void registerSingletonImpl(TypeID id, dosk::function_ref<BaseStorage *(StorageAllocator &)> construct);
  BaseStorage *getParametricStorageTypeImpl(TypeID id, size_t hash,
                                            dosk::function_ref<bool(const BaseStorage *)> isEqual,
                                            dosk::function_ref<BaseStorage *(StorageAllocator &)> construct);
  BaseStorage *getSingletonImpl(TypeID id) const;
  dosk::LogicalResult mutateImpl(TypeID id, BaseStorage *storage,
                                 dosk::function_ref<dosk::LogicalResult(StorageAllocator &)> change);

  struct Impl;
  std::unique_ptr<Impl> impl;
};

}  // namespace pyxo
