/*
 * Keeps one hash table each for values, blocks and operations, filled by `map` and read by the
 * lookups. Mapping the same key again replaces its entry. The lookups differ in what they return
 * for a missing key: null, or the key itself.
 */
#pragma once

#include <unordered_map>

#include "pyxo/Export.h"
#include "pyxo/ir/Value.h"

namespace pyxo {

/// Maps the values, blocks and operations of copied IR to their copies.
class PYXO_EXPORT IRMapping {
public:
  void map(Value from, Value to) { values[from] = to; }
  void map(Block *from, Block *to) { blocks[from] = to; }
  void map(Operation *from, Operation *to) { operations[from] = to; }
  template <class From, class To>
  void mapRange(const From &from, const To &to) {
    // `to` needs at least as many elements as `from`, since only the end of `from` is checked.
    // Extra elements of `to` are ignored.
    auto other = to.begin();
    for (Value value : from)
      map(value, *other++);
  }

  Value lookupOrNull(Value from) const { return find(values, from); }
  Value lookupOrDefault(Value from) const { return findOr(values, from); }
  Block *lookupOrNull(Block *from) const { return find(blocks, from); }
  Block *lookupOrDefault(Block *from) const { return findOr(blocks, from); }
  Operation *lookupOrNull(Operation *from) const { return find(operations, from); }
  Operation *lookupOrDefault(Operation *from) const { return findOr(operations, from); }
  bool contains(Value from) const { return values.count(from) != 0; }

private:
  template <class T>
  static T find(const std::unordered_map<T, T> &map, T from) {
    auto found = map.find(from);
    return found == map.end() ? T() : found->second;
  }
  template <class T>
  static T findOr(const std::unordered_map<T, T> &map, T from) {
    auto found = map.find(from);
    // A key that was mapped to null counts as found, so the result is then null and not `from`.
    return found == map.end() ? from : found->second;
  }

  std::unordered_map<Value, Value> values;
  std::unordered_map<Block *, Block *> blocks;
  std::unordered_map<Operation *, Operation *> operations;
};

}  // namespace pyxo
