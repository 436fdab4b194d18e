#pragma once

#include "pyxo/text/Parser.h"
#include "tests/random-support/Dice.h"

namespace pyxo::tests {

/// Makes a sound program out of operations that occur in the texts: copies of them, with all that they hold,
/// stand in each other's regions, use each other's values and go by each other's names.
OwnedOperation mixProgram(PYXOContext *context, const std::vector<std::string> &texts, Dice &dice);

}  // namespace pyxo::tests
