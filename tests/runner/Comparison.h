#pragma once

#include <string>

#include "pyxo/ir/Operation.h"

namespace pyxo::tests {

/// Where two programs of one context first differ, locations aside; empty where they are the same.
std::string findDifference(Operation *left, Operation *right);

/// Prints the operation in its own form and in the generic one and reads both back, which must give the same
/// program again, not only one that prints alike. Says what became of it otherwise.
std::string findLoss(Operation *module);

}  // namespace pyxo::tests
