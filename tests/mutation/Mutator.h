#pragma once

#include <string>
#include <vector>

#include "tests/random-support/Dice.h"

namespace pyxo::tests {

/// Changes texts at random: with typical mistakes of people and programs, and with unlikely ones.
class Mutator {
public:
  /// Damaged texts may contain tokens of all `texts`.
  explicit Mutator(const std::vector<std::string> &texts);

  std::string damage(std::string text, Dice &dice) const;
  std::string damageBytecode(std::string bytes, Dice &dice) const;

private:
  void damageBytes(std::string &text, Dice &dice) const;
  void damageTokens(std::string &text, Dice &dice) const;

  /// All distinct tokens of all texts.
  std::vector<std::string> vocabulary;
};

}  // namespace pyxo::tests
