#pragma once

namespace pyxo::detail {

/// How many regions may lie in one another, and how many attributes and types, however the program was made:
/// so deep a program can be written and read in every form, and whoever goes through it by recursion has
/// stack enough. The verifier refuses more.
constexpr unsigned deepestNesting = 256;
/// What readers and printers let pass: neither the module that stands around a text counts, nor the
/// dictionary around the attributes of an operation.
constexpr unsigned mostLevels = deepestNesting + 1;

}  // namespace pyxo::detail
