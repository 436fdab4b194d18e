#pragma once

#include <string>

#include "pyxo/ir/Operation.h"

namespace pyxo::tests {

/// Returns a description of the first difference between two programs in the same context, or an empty string
/// if there is none. Ignores locations.
std::string findDifference(Operation *left, Operation *right);

/// Prints the operation in its own form and in the generic form, reads both texts, and compares the programs.
/// Describes the difference, or returns an empty string.
std::string findLoss(Operation *module);

}  // namespace pyxo::tests
