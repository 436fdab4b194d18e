#pragma once

#include "pyxo/text/BuiltinReader.h"

namespace pyxo::detail {

/// Converts an integer literal to the width of a type, which is an integer type or `index`. If it doesn't
/// fit, reports an error at `start`.
dosk::ParseResult getIntegerOfType(TextReader &reader, SourcePosition start, const IntegerLiteral &literal,
                                   Type type, dosk::APInt &value);

/// Reads the elements between "<" and ">" of `dense<...>`. In the text, the type follows the elements, so the
/// caller must look ahead for it.
Attribute readDenseElements(TextReader &reader, Type type);

}  // namespace pyxo::detail
