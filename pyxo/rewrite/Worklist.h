#pragma once

#include "pyxo/ir/OperationNumbers.h"

namespace pyxo::detail {

/// Operations that wait for a visit, each at most once; the last one added comes first.
class Worklist {
public:
  /// Begins with operations that are all different.
  void start(std::vector<Operation *> operations) {
    lists[0] = std::move(operations);
    for (uint32_t i = 0; i < lists[0].size(); ++i)
      places[lists[0][i]] = i * 2 + 2;
  }

  /// False when it waits already.
  bool push(Operation *op) { return add(op, false); }
  /// The same, but its turn comes after everything else.
  bool pushLate(Operation *op) { return add(op, true); }
  /// The same, but right behind another one that waits and now comes next. False when that doesn't wait.
  bool pushBehind(Operation *op, Operation *first) {
    if (places[first] == 0)
      return false;
    remove(first);
    push(op);
    return push(first);
  }

  /// Null when none is left.
  Operation *pop() {
    for (std::vector<Operation *> &list : lists)
      while (!list.empty()) {
        Operation *op = list.back();
        list.pop_back();
        if (!op)
          continue;
        places[op] = 0;
        return op;
      }
    return nullptr;
  }

  void remove(Operation *op) {
    uint32_t &place = places[op];
    if (place != 0)
      lists[place % 2][place / 2 - 1] = nullptr;
    place = 0;
  }

private:
  bool add(Operation *op, bool isLate) {
    uint32_t &place = places[op];
    if (place != 0)
      return false;
    lists[isLate].push_back(op);
    place = static_cast<uint32_t>(lists[isLate].size() * 2 + isLate);
    return true;
  }

  std::vector<Operation *> lists[2];
  /// Twice the length of the list when the operation came, and which list it is.
  OperationNumbers places;
};

}  // namespace pyxo::detail
