#pragma once

#include <cstddef>
#include <string>

namespace pyxo::bench {

// Generated modules, as text.

/// All operations in one block. Most of them have two operands and a result.
std::string makeOneBlock(size_t operations);
/// All operations in one block. Each has two attributes and a result, but no operands.
std::string makeAttributes(size_t operations);
/// Functions of ten operations each.
std::string makeFunctions(size_t functions);
/// Operations that are nested in each other, up to `depth`.
std::string makeNest(size_t operations, size_t depth);
/// One value with `uses` uses.
std::string makeUses(size_t uses);
/// Operations of all kinds in their own forms: the valid programs of the test cases, repeated.
std::string makeMixture(size_t operations);

}  // namespace pyxo::bench
