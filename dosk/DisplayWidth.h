#pragma once

#include "dosk/StringRef.h"

namespace dosk {

/// Removes the first character from a UTF-8 text that isn't empty. A byte that begins none counts as one.
DOSK_EXPORT char32_t takeCharacter(StringRef &text);

/// How many columns a character fills on a terminal: two for those of East Asia and most pictures, none for
/// marks that are put on the character before.
DOSK_EXPORT unsigned getDisplayWidth(char32_t character);

}  // namespace dosk
