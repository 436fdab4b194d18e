#pragma once

#include <tuple>

#include "pyxo/ir/UniquedValue.h"

namespace pyxo::detail {

/// A value as it is kept: arrays and text are copied into the context's memory, everything else is taken as it is.
template <class T>
T keepParameter(StorageUniquer::StorageAllocator &, T &&value) {
  return std::move(value);
}
template <class T>
dosk::ArrayRef<T> keepParameter(StorageUniquer::StorageAllocator &allocator, dosk::ArrayRef<T> &&value) {
  return allocator.copyInto(value);
}
inline dosk::StringRef keepParameter(StorageUniquer::StorageAllocator &allocator, dosk::StringRef &&value) {
  return allocator.copyInto(value);
}

/// The storage of a class whose values are told apart by their parameters and hold nothing else.
///
///   struct PairAttrStorage : ParametricStorage<PairAttrStorage, AttributeStorage, Attribute, Attribute> {};
template <class Concrete, class BaseStorage, class... Parameters>
struct ParametricStorage : BaseStorage {
  using KeyTy = std::tuple<Parameters...>;

  bool operator==(const KeyTy &key) const { return key == parameters; }
  static dosk::hash_code hashKey(const KeyTy &key) {
    return std::apply([](const auto &...values) { return dosk::hash_combine(values...); }, key);
  }
  static Concrete *construct(StorageUniquer::StorageAllocator &allocator, KeyTy &&key) {
    auto *storage = new (allocator.allocate<Concrete>()) Concrete();
    storage->parameters = std::apply(
        [&](auto &...values) { return KeyTy(keepParameter(allocator, std::move(values))...); }, key);
    return storage;
  }

  template <size_t index>
  const auto &get() const {
    return std::get<index>(parameters);
  }

  KeyTy parameters;
};

}  // namespace pyxo::detail
