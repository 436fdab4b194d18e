#pragma once

#include <vector>

#include "dosk/Hashing.h"
#include "dosk/StringRef.h"

namespace pyxo::detail {

/// A map from names in a text to small values. The names are not copied, and entries can't be removed.
template <class ValueT>
class NameMap {
public:
  ValueT *find(dosk::StringRef name) {
    if (entries.empty())
      return nullptr;
    uint32_t index = findSlot(name, getHash(name)).index;
    return index == none ? nullptr : &entries[index].value;
  }

  /// The value for a name. Creates it if it is new. The reference is valid until another name is added.
  ValueT &operator[](dosk::StringRef name) {
    if ((entries.size() + 1) * 2 > slots.size()) [[unlikely]]
      grow();
    uint32_t hash = getHash(name);
    Slot &slot = findSlot(name, hash);
    if (slot.index == none) {
      slot = {hash, static_cast<uint32_t>(entries.size())};
      entries.push_back({name, ValueT()});
    }
    return entries[slot.index].value;
  }

  template <class Callback>
  void forEach(Callback callback) {
    for (Entry &entry : entries)
      callback(entry.name, entry.value);
  }

private:
  static constexpr uint32_t none = ~uint32_t(0);

  struct Entry {
    dosk::StringRef name;
    ValueT value;
  };
  /// Open addressing. The hash is compared first, so names are seldom compared.
  struct Slot {
    uint32_t hash = 0;
    uint32_t index = none;
  };

  /// Programs number their names. So names that differ only in the last character get neighbouring slots,
  /// which are in the cache together.
  static uint32_t getHash(dosk::StringRef name) {
    if (name.empty())
      return 0;
    return static_cast<uint32_t>(static_cast<size_t>(dosk::hash_value(name.drop_back())) * 16) +
           static_cast<unsigned char>(name.back());
  }
  Slot &findSlot(dosk::StringRef name, uint32_t hash) {
    size_t slot = hash & (slots.size() - 1);
    while (slots[slot].index != none && (slots[slot].hash != hash || entries[slots[slot].index].name != name))
      slot = (slot + 1) & (slots.size() - 1);
    return slots[slot];
  }
  [[gnu::noinline]] void grow() {
    std::vector<Slot> old(slots.empty() ? 16 : slots.size() * 2);
    old.swap(slots);
    // Moves each entry to a free slot. No entry has an empty name, so a search for the empty name always ends
    // at a free slot.
    for (Slot moved : old)
      if (moved.index != none)
        findSlot({}, moved.hash) = moved;
  }

  std::vector<Entry> entries;
  std::vector<Slot> slots;
};

}  // namespace pyxo::detail
