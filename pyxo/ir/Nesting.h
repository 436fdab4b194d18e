#pragma once

namespace pyxo::detail {

/// The maximum nesting depth of regions, and also of attributes and types. Within this limit, a program can
/// be written and read in every format, and recursive functions don't exhaust the stack. The verifier rejects
/// deeper programs, no matter how they were created. There is one exception: a type becomes deeper when a
/// recursive type inside it gets its body later. Printers and writers report such types.
constexpr unsigned deepestNesting = 256;
/// The limit for readers and printers. They count one level more: for regions, the module around the text;
/// for attributes, the dictionary of the operation.
constexpr unsigned mostLevels = deepestNesting + 1;

}  // namespace pyxo::detail
