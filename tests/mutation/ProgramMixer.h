#pragma once

#include "pyxo/text/Parser.h"
#include "tests/random-support/Dice.h"

namespace pyxo::tests {

/// Creates a valid program from copies of operations in the texts. The copies are nested in each other and
/// use each other's values. Some get the name of another operation.
OwnedOperation mixProgram(PYXOContext *context, const std::vector<std::string> &texts, Dice &dice);

}  // namespace pyxo::tests
