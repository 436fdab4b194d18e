#pragma once

#include "dosk/StringRef.h"

// The syntax of keywords: names without quotes.

namespace pyxo {
class OperationName;
}

namespace pyxo::detail {

constexpr bool isLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
constexpr bool isDigit(char c) { return c >= '0' && c <= '9'; }
/// The value of a hexadecimal digit; -1 for any other character.
constexpr int getHexDigitValue(char c) {
  if (isDigit(c))
    return c - '0';
  char letter = static_cast<char>(c | 0x20);
  return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : -1;
}
constexpr bool beginsKeyword(char c) { return isLetter(c) || c == '_'; }
constexpr bool continuesKeyword(char c) { return beginsKeyword(c) || isDigit(c) || c == '$' || c == '.'; }

/// Whether the text is a single keyword.
inline bool isKeyword(dosk::StringRef text) {
  if (text.empty() || !beginsKeyword(text[0]))
    return false;
  for (char c : text)
    if (!continuesKeyword(c))
      return false;
  return true;
}

/// Whether an operation in its own form can begin with this name.
bool beginsOperation(OperationName name);

}  // namespace pyxo::detail
