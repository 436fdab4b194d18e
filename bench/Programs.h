#pragma once

#include <cstddef>
#include <string>

namespace pyxo::bench {

// Generated modules in generic form. Most operations have two operands and a result.

/// All operations in one block.
std::string makeOneBlock(size_t operations);
/// Like `makeOneBlock`, but each operation has attributes.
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
