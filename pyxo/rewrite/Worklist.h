#pragma once

#include <bit>
#include <cstdint>
#include <vector>

#include "pyxo/ir/Operation.h"
#include "pyxo/ir/PointerMap.h"

namespace pyxo::detail {

/// Operations that wait for a visit, each at most once; the last one added comes first.
///
/// Most of them are there from the start and leave only by being visited, so their places are looked up in an
/// index that is made when somebody first asks for one: going through a program in which nothing changes
/// costs next to nothing.
class Worklist {
public:
  /// Begins anew with operations that are all different.
  void start(std::vector<Operation *> operations) {
    initial = std::move(operations);
    isIndexed = false;
    added.clear();
    late.clear();
  }

  /// False when it waits already.
  bool push(Operation *op) { return !findInitial(op) && added.push(op); }
  /// The same, but its turn comes after everything else.
  bool pushLate(Operation *op) { return !findInitial(op) && late.push(op); }

  /// Null when none is left.
  Operation *pop() {
    if (Operation *op = added.pop())
      return op;
    while (!initial.empty()) {
      Operation *op = initial.back();
      initial.pop_back();
      if (op)
        return op;
    }
    return late.pop();
  }

  void remove(Operation *op) {
    if (Operation **place = findInitial(op))
      *place = nullptr;
    added.remove(op);
    late.remove(op);
  }

private:
  /// Adding and removing cost the same however many there are.
  class Stack {
  public:
    bool push(Operation *op) {
      if (!places.insert(op, entries.size()).second)
        return false;
      entries.push_back(op);
      return true;
    }
    Operation *pop() {
      while (!entries.empty()) {
        Operation *op = entries.back();
        entries.pop_back();
        if (op) {
          places.erase(op);
          return op;
        }
      }
      return nullptr;
    }
    void remove(Operation *op) {
      if (const size_t *place = places.find(op)) {
        entries[*place] = nullptr;
        places.erase(op);
      }
    }
    void clear() {
      entries.clear();
      places.clear();
    }

  private:
    std::vector<Operation *> entries;
    PointerMap<size_t> places;
  };

  /// The entry of an operation that waits from the start. Another one may have been there at the same address
  /// before.
  Operation **findInitial(Operation *op) {
    if (initial.empty())
      return nullptr;
    if (!isIndexed)
      indexInitial();
    for (size_t slot = getSlot(op); places[slot] != none; slot = (slot + 1) & (places.size() - 1))
      if (places[slot] < initial.size() && initial[places[slot]] == op)
        return &initial[places[slot]];
    return nullptr;
  }

  void indexInitial() {
    places.assign(std::bit_ceil(initial.size() * 4), none);
    for (size_t i = 0; i < initial.size(); ++i) {
      size_t slot = initial[i] ? getSlot(initial[i]) : 0;
      while (initial[i] && places[slot] != none)
        slot = (slot + 1) & (places.size() - 1);
      if (initial[i])
        places[slot] = static_cast<uint32_t>(i);
    }
    isIndexed = true;
  }
  /// Neighbours in memory, mostly neighbours in the program too, have their places close together; pages are
  /// scattered.
  size_t getSlot(Operation *op) const {
    auto address = reinterpret_cast<uintptr_t>(op);
    size_t page = (address >> 12) * 0x9E3779B97F4A7C15ull >> 32;
    return (page * 64 + (address >> 6 & 63)) & (places.size() - 1);
  }

  static constexpr uint32_t none = ~uint32_t(0);

  std::vector<Operation *> initial;
  /// Open addressing; entries stay when their operation has had its turn.
  std::vector<uint32_t> places;
  bool isIndexed = false;
  Stack added;
  Stack late;
};

}  // namespace pyxo::detail
