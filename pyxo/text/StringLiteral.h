#pragma once

#include <optional>
#include <string>

#include "dosk/Stream.h"
#include "dosk/StringRef.h"

// String literals can contain any byte. Escapes are `\"`, `\\`, `
// `, `\t`, and a backslash with two hexadecimal digits for every other byte that isn't printable ASCII.

namespace pyxo::detail {

/// Writes the text between the quotes.
void writeEscaped(dosk::StringRef bytes, dosk::raw_ostream &stream);

/// Decodes the text between the quotes. Returns nothing if it contains an unknown escape.
std::optional<std::string> decodeEscaped(dosk::StringRef literal);

}  // namespace pyxo::detail
