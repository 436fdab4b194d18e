#pragma once

#include "pyxo/text/BuiltinReader.h"

namespace pyxo::detail {

/// Brings an integer as it was written to the width of a type: an integer type or `index`. What doesn't fit
/// is an error at `start`.
dosk::ParseResult getIntegerOfType(TextReader &reader, SourcePosition start, const IntegerLiteral &literal,
                                   Type type, dosk::APInt &value);

/// The elements between "<" and ">" of `dense<...>`, for a type that is known from behind them.
Attribute readDenseElements(TextReader &reader, Type type);

}  // namespace pyxo::detail
