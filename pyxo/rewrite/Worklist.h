#pragma once

#include <vector>

#include "pyxo/ir/Operation.h"
#include "pyxo/ir/PointerMap.h"

namespace pyxo::detail {

/// Operations that wait for a visit, each at most once; the last one added comes first. Adding and removing cost
/// the same however many there are.
class Worklist {
public:
  bool empty() const { return positions.empty(); }

  /// False when it waits already.
  bool push(Operation *op) {
    if (!positions.insert(op, entries.size()).second)
      return false;
    entries.push_back(op);
    return true;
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
    std::vector<Operation *> waiting(entries.rbegin(), entries.rend());
    clear();
    for (Operation *op : waiting)
      if (op)
        push(op);
  }
  void clear() {
    entries.clear();
    positions.clear();
  }

private:
  std::vector<Operation *> entries;
  PointerMap<size_t> positions;
};

}  // namespace pyxo::detail
