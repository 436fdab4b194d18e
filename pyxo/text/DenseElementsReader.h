#pragma once

#include "pyxo/text/BuiltinReader.h"

namespace pyxo::detail {

/// Converts an integer literal to the width of a type, which is an integer type or `index`. If it doesn't
/// fit, reports an error at `start`.
dosk::ParseResult getIntegerOfType(TextReader &reader, SourcePosition start, const IntegerLiteral &literal,
                                   Type type, dosk::APInt &value);

/// Reads the elements between "<" and ">" of `dense<...>`. The type follows the elements in the text, and has
/// been read before.
Attribute readDenseElements(TextReader &reader, Type type);

}  // namespace pyxo::detail
