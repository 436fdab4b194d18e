#pragma once

#include <cstddef>
#include <string>

namespace pyxo::bench {

// Modules as generic text. Most operations have two operands and a result.

/// All operations in one block.
std::string makeOneBlock(size_t operations);
/// The same, and each has attributes.
std::string makeAttributes(size_t operations);
/// Functions of ten operations each.
std::string makeFunctions(size_t functions);
/// The given number of operations, each in the region of the one before until `depth` is reached.
std::string makeNest(size_t operations, size_t depth);
/// One value, and that many uses of it.
std::string makeUses(size_t uses);
/// Operations of all kinds, in their own forms: all sound programs of the test cases, again and again.
std::string makeMixture(size_t operations);

}  // namespace pyxo::bench
