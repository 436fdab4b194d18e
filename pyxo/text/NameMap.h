#pragma once

#include <vector>

#include "dosk/Hashing.h"
#include "dosk/StringRef.h"

namespace pyxo::detail {

/// A map from names in a text to small values: open addressing in one array, nothing is copied and nothing
/// removed.
template <class ValueT>
class NameMap {
public:
  bool empty() const { return count == 0; }

  ValueT *find(dosk::StringRef name) {
    if (slots.empty())
      return nullptr;
    Slot &slot = findSlot(name);
    return slot.name.data() ? &slot.value : nullptr;
  }

  /// The value of the name, made on first sight. Stays where it is until the next new name.
  ValueT &operator[](dosk::StringRef name) {
    if ((count + 1) * 2 > slots.size())
      grow();
    Slot &slot = findSlot(name);
    if (!slot.name.data()) {
      slot.name = name;
      ++count;
    }
    return slot.value;
  }

  template <class Callback>
  void forEach(Callback callback) {
    for (Slot &slot : slots)
      if (slot.name.data())
        callback(slot.name, slot.value);
  }

private:
  struct Slot {
    dosk::StringRef name;
    /// Different names seldom need comparing.
    size_t hash = 0;
    ValueT value = ValueT();
  };

  Slot &findSlot(dosk::StringRef name) { return findSlot(name, static_cast<size_t>(dosk::hash_value(name))); }
  Slot &findSlot(dosk::StringRef name, size_t hash) {
    size_t mask = slots.size() - 1;
    size_t index = hash & mask;
    while (slots[index].name.data() && (slots[index].hash != hash || slots[index].name != name))
      index = (index + 1) & mask;
    slots[index].hash = hash;
    return slots[index];
  }

  void grow() {
    std::vector<Slot> old(slots.empty() ? 16 : slots.size() * 2);
    old.swap(slots);
    for (Slot &slot : old)
      if (slot.name.data())
        findSlot(slot.name, slot.hash) = std::move(slot);
  }

  std::vector<Slot> slots;
  size_t count = 0;
};

}  // namespace pyxo::detail
