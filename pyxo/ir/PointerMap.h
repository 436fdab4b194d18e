#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

namespace pyxo::detail {

/// A hash map from addresses to small entries, for tables with an entry for each operation or value of a
/// program. Uses a single array with open addressing. It can't be iterated, so its order never affects a
/// result.
template <class ValueT>
class PointerMap {
public:
  size_t size() const { return count; }
  bool empty() const { return count == 0; }

  ValueT *find(const void *key) {
    for (size_t slot = home(key); slots[slot].key; slot = next(slot))
      if (slots[slot].key == key)
        return &slots[slot].value;
    return nullptr;
  }
  const ValueT *find(const void *key) const { return const_cast<PointerMap *>(this)->find(key); }

  /// Adds an entry, unless the key already has one. Returns the entry, and whether it is new.
  std::pair<ValueT *, bool> insert(const void *key, ValueT value) {
    if ((count + 1) * 4 > slots.size() * 3)
      grow();
    size_t slot = home(key);
    for (; slots[slot].key; slot = next(slot))
      if (slots[slot].key == key)
        return {&slots[slot].value, false};
    slots[slot] = {key, std::move(value)};
    ++count;
    return {&slots[slot].value, true};
  }

  bool erase(const void *key) {
    size_t hole = home(key);
    while (slots[hole].key != key) {
      if (!slots[hole].key)
        return false;
      hole = next(hole);
    }
    --count;
    // A lookup stops at an empty slot. So if it would have to pass the hole to find an entry, moves this
    // entry into the hole.
    for (size_t slot = next(hole); slots[slot].key; slot = next(slot)) {
      size_t wanted = home(slots[slot].key);
      bool isFound = hole < slot ? wanted > hole && wanted <= slot : wanted > hole || wanted <= slot;
      if (isFound)
        continue;
      slots[hole] = std::move(slots[slot]);
      hole = slot;
    }
    slots[hole] = Slot();
    return true;
  }

  void clear() {
    slots.assign(minimumSize, Slot());
    count = 0;
  }

private:
  struct Slot {
    const void *key = nullptr;
    ValueT value = ValueT();
  };
  static constexpr size_t minimumSize = 64;

  size_t home(const void *key) const {
    int bits = 63 - __builtin_clzll(slots.size());
    return (reinterpret_cast<uintptr_t>(key) >> 3) * 0x9E3779B97F4A7C15ull >> (64 - bits);
  }
  size_t next(size_t slot) const { return (slot + 1) & (slots.size() - 1); }
  void grow() {
    std::vector<Slot> old(slots.size() * 2);
    old.swap(slots);
    count = 0;
    for (Slot &slot : old)
      if (slot.key)
        insert(slot.key, std::move(slot.value));
  }

  std::vector<Slot> slots = std::vector<Slot>(minimumSize);
  size_t count = 0;
};

}  // namespace pyxo::detail
