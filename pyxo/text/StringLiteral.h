#pragma once

#include <optional>
#include <string>

#include "dosk/Stream.h"
#include "dosk/StringRef.h"

// String literals carry any bytes: `\"`, `\\`, `\n`, `\t`, and a backslash with two hexadecimal digits for
// every other byte that is no printable ASCII character.

namespace pyxo::detail {

/// Writes what stands between the quotes.
void writeEscaped(dosk::StringRef bytes, dosk::raw_ostream &stream);

/// Reads what stands between the quotes; nothing when there is an escape that does not exist.
std::optional<std::string> decodeEscaped(dosk::StringRef literal);

}  // namespace pyxo::detail
