#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace pyxo::tests {

/// A pseudo-random number generator that gives the same numbers for the same seed on every machine.
class Dice {
public:
  explicit Dice(uint64_t seed) : state(seed) {}

  /// A number from 0 to `end` - 1. `end` must not be 0.
  size_t roll(size_t end) { return next() % end; }
  template <class T>
  const T &choose(const std::vector<T> &values) {
    return values[roll(values.size())];
  }

private:
  uint64_t next() {
    uint64_t mixed = state += 0x9E3779B97F4A7C15;
    mixed = (mixed ^ (mixed >> 30)) * 0xBF58476D1CE4E5B9;
    mixed = (mixed ^ (mixed >> 27)) * 0x94D049BB133111EB;
    return mixed ^ (mixed >> 31);
  }

  uint64_t state;
};

}  // namespace pyxo::tests
