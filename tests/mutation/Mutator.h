#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace pyxo::tests {

/// Numbers that look random and are the same for the same seed on every machine.
class Dice {
public:
  explicit Dice(uint64_t seed) : state(seed) {}

  /// Below `end`, which is not 0.
  size_t roll(size_t end) { return next() % end; }
  template <class T>
  const T &choose(const std::vector<T> &values) {
    return values[roll(values.size())];
  }

private:
  uint64_t next();

  uint64_t state;
};

/// Damages texts in the ways in which people and programs get them wrong, and in some that nobody would think
/// of.
class Mutator {
public:
  /// Parts of all `texts` may turn up in the damaged copies of each.
  explicit Mutator(const std::vector<std::string> &texts);

  std::string damage(std::string text, Dice &dice) const;
  std::string damageBytecode(std::string bytes, Dice &dice) const;

private:
  void damageBytes(std::string &text, Dice &dice) const;
  void damageTokens(std::string &text, Dice &dice) const;

  /// Every different token of all texts.
  std::vector<std::string> vocabulary;
};

}  // namespace pyxo::tests
