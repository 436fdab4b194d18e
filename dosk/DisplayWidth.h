#pragma once

#include "dosk/StringRef.h"

namespace dosk {

/// Removes the first character of a UTF-8 text, which must not be empty. An invalid byte is treated as one
/// character.
DOSK_EXPORT char32_t takeCharacter(StringRef &text);

/// Whether each character of a UTF-8 text is one byte.
DOSK_EXPORT bool isAscii(StringRef text);

/// The number of characters in a UTF-8 text.
DOSK_EXPORT size_t countCharacters(StringRef text);

/// The number of terminal columns that a character takes: two for East Asian characters and most emoji, none
/// for combining marks.
DOSK_EXPORT unsigned getDisplayWidth(char32_t character);

}  // namespace dosk
