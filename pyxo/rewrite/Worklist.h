#pragma once

#include "pyxo/ir/OperationNumbers.h"

namespace pyxo::detail {

/// Operations that wait for a visit, each at most once; the last one added comes first.
class Worklist {
public:
  /// Begins with operations that are all different.
  void start(std::vector<Operation *> operations) {
    lists[Usual] = std::move(operations);
    for (uint32_t i = 0; i < lists[Usual].size(); ++i)
      places[lists[Usual][i]] = (i + 1) * turnCount + Usual;
  }

  /// False when it waits already.
  bool push(Operation *op) { return add(op, Usual); }
  /// The same, but its turn comes after everything else.
  bool pushLate(Operation *op) { return add(op, Late); }
  /// Puts it behind another one that waits for its usual turn and now comes next. False when that doesn't, or
  /// waits behind this one: no two wait for each other.
  bool pushBehind(Operation *op, Operation *first) {
    uint32_t place = places[first];
    if (place == 0 || place % turnCount != Usual)
      return false;
    remove(first);
    add(op, Next);
    return add(first, Next);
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
      lists[place % turnCount][place / turnCount - 1] = nullptr;
    place = 0;
  }

private:
  enum Turn : uint32_t { Next, Usual, Late, turnCount };

  bool add(Operation *op, Turn turn) {
    uint32_t &place = places[op];
    if (place != 0)
      return false;
    lists[turn].push_back(op);
    place = static_cast<uint32_t>(lists[turn].size() * turnCount + turn);
    return true;
  }

  std::vector<Operation *> lists[turnCount];
  /// The length of the list when the operation came, times the number of lists, and which list it is.
  OperationNumbers places;
};

}  // namespace pyxo::detail
