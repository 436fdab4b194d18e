#pragma once

#include <vector>

#include "pyxo/ir/Operation.h"

namespace pyxo::detail {

/// Operations that wait for a visit, each at most once; the last one added comes first. Adding and removing cost
/// the same however many there are.
class Worklist {
public:
  bool empty() const { return positions.count == 0; }
  bool contains(Operation *op) const { return positions.find(op) != nullptr; }

  void push(Operation *op) {
    if (!positions.insert(op, entries.size()))
      return;
    entries.push_back(op);
  }
  Operation *pop() {
    while (!entries.back())
      entries.pop_back();
    Operation *op = entries.back();
    entries.pop_back();
    positions.erase(op);
    return op;
  }
  void remove(Operation *op) {
    if (const size_t *position = positions.find(op)) {
      entries[*position] = nullptr;
      positions.erase(op);
    }
  }
  /// The first one added comes first from here on.
  void reverse() {
    std::vector<Operation *> waiting;
    for (size_t i = entries.size(); i-- > 0;)
      if (entries[i])
        waiting.push_back(entries[i]);
    clear();
    for (Operation *op : waiting)
      push(op);
  }
  void clear() {
    entries.clear();
    positions = Positions();
  }

private:
  /// Where each operation stands in the list: an open-addressing table, because this is the hottest structure of
  /// a driver.
  struct Positions {
    struct Slot {
      Operation *op = nullptr;
      size_t position = 0;
    };
    std::vector<Slot> slots = std::vector<Slot>(64);
    size_t count = 0;

    size_t home(Operation *op) const {
      return (reinterpret_cast<uintptr_t>(op) >> 4) * 0x9E3779B97F4A7C15ull >> shift();
    }
    int shift() const { return __builtin_clzll(slots.size()) + 1; }
    size_t next(size_t slot) const { return (slot + 1) & (slots.size() - 1); }

    const size_t *find(Operation *op) const {
      for (size_t slot = home(op); slots[slot].op; slot = next(slot))
        if (slots[slot].op == op)
          return &slots[slot].position;
      return nullptr;
    }
    bool insert(Operation *op, size_t position) {
      if ((count + 1) * 4 > slots.size() * 3)
        grow();
      size_t slot = home(op);
      for (; slots[slot].op; slot = next(slot))
        if (slots[slot].op == op)
          return false;
      slots[slot] = {op, position};
      ++count;
      return true;
    }
    void erase(Operation *op) {
      size_t hole = home(op);
      while (slots[hole].op != op)
        hole = next(hole);
      --count;
      // Closes the hole with entries that would not be found across it.
      for (size_t slot = next(hole); slots[slot].op; slot = next(slot)) {
        size_t wanted = home(slots[slot].op);
        bool reachable = hole < slot ? wanted > hole && wanted <= slot : wanted > hole || wanted <= slot;
        if (reachable)
          continue;
        slots[hole] = slots[slot];
        hole = slot;
      }
      slots[hole] = Slot();
    }
    void grow() {
      std::vector<Slot> old(slots.size() * 2);
      old.swap(slots);
      count = 0;
      for (const Slot &slot : old)
        if (slot.op)
          insert(slot.op, slot.position);
    }
  };

  std::vector<Operation *> entries;
  Positions positions;
};

}  // namespace pyxo::detail
