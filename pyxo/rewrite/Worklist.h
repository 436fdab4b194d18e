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
      places[lists[0][i]] = (i + 1) * turnCount + Usual;
  }

  /// False when it waits already.
  bool push(Operation *op) { return add(op, Usual); }
  /// The same, but its turn comes after everything else.
  bool pushLate(Operation *op) { return add(op, Late); }
  /// Puts it behind another one that waits for its usual turn and now comes next. False when that doesn't, or
  /// is behind others itself: no two wait for each other.
  bool pushBehind(Operation *op, Operation *first) {
    uint32_t place = places[first];
    if (place == 0 || place % turnCount != Usual)
      return false;
    remove(first);
    add(op, Behind);
    return add(first, Usual);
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
      getList(place % turnCount)[place / turnCount - 1] = nullptr;
    place = 0;
  }

private:
  /// One that is behind others shares their list.
  enum Turn : uint32_t { Usual, Behind, Late, turnCount };

  std::vector<Operation *> &getList(uint32_t turn) { return lists[turn == Late]; }
  bool add(Operation *op, Turn turn) {
    uint32_t &place = places[op];
    if (place != 0)
      return false;
    std::vector<Operation *> &list = getList(turn);
    list.push_back(op);
    place = static_cast<uint32_t>(list.size() * turnCount + turn);
    return true;
  }

  std::vector<Operation *> lists[2];
  /// The length of the list when the operation came, times the number of turns, and which turn it has.
  OperationNumbers places;
};

}  // namespace pyxo::detail
