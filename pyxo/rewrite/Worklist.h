#pragma once

#include <algorithm>
#include <vector>

#include "pyxo/ir/OperationNumbers.h"

namespace pyxo::detail {

/// Operations that wait for a visit, each at most once. `pop` returns the operation that was added last.
class Worklist {
public:
  bool isEmpty() const { return operations.empty(); }
  // Checks for an empty list first, because some lists are usually empty.
  bool contains(const Operation *op) { return !operations.empty() && places[op] != 0; }
  void push(Operation *op) {
    uint32_t &place = places[op];
    if (place != 0)
      return;
    operations.push_back(op);
    place = static_cast<uint32_t>(operations.size());
  }
  /// Null if the list is empty.
  Operation *pop() {
    while (!operations.empty()) {
      Operation *op = operations.back();
      operations.pop_back();
      if (!op)
        continue;
      places[op] = 0;
      return op;
    }
    return nullptr;
  }
  /// Reverses the order of the operations that are on the list now.
  void reverse() {
    std::reverse(operations.begin(), operations.end());
    for (uint32_t i = 0; i < operations.size(); ++i)
      if (operations[i])
        places[operations[i]] = i + 1;
  }
  void remove(const Operation *op) {
    if (operations.empty())
      return;
    uint32_t &place = places[op];
    if (place != 0)
      operations[place - 1] = nullptr;
    place = 0;
  }

private:
  /// The list. Contains null in place of each operation that was removed.
  std::vector<Operation *> operations;
  /// The position of each operation in the list, counted from 1. Zero if the operation is not on the list.
  OperationNumbers places;
};

}  // namespace pyxo::detail
