#pragma once

#include <string>
#include <vector>

#include "tests/random-support/Dice.h"

namespace pyxo::tests {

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
