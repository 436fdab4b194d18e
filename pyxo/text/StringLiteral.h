#pragma once

#include <string>

#include "dosk/Stream.h"
#include "dosk/StringRef.h"

// String literals can contain any byte. Escapes are `\"`, `\\`, `\n`, `\t`, and a backslash with two
// hexadecimal digits for every other byte that isn't printable ASCII.

namespace pyxo::detail {

/// Writes the text between the quotes.
void writeEscaped(dosk::StringRef bytes, dosk::raw_ostream &stream);

struct DecodedString {
  std::string bytes;
  /// The first unknown escape in the literal, where decoding has ended. Null if there is none.
  const char *unknownEscape = nullptr;
};

/// Decodes the text between the quotes.
DecodedString decodeEscaped(dosk::StringRef literal);

}  // namespace pyxo::detail
