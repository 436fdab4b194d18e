#pragma once

namespace pyxo::detail {

/// How many regions may lie in one another, however the program was made: so deep a program can be written and
/// read in every form, and whoever goes through it by recursion has stack enough. The verifier refuses more.
constexpr unsigned deepestNesting = 256;
/// What readers and printers let pass: the module that stands around a text doesn't count.
constexpr unsigned mostRegionsAround = deepestNesting + 1;

}  // namespace pyxo::detail
