#include "dosk/DisplayWidth.h"

#include <algorithm>
#include <clocale>
#include <cwchar>

namespace dosk {

char32_t takeCharacter(StringRef &text) {
  auto first = static_cast<unsigned char>(text.front());
  size_t length = first < 0xC0 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
  char32_t character = length == 1 ? first : first & (0x7Fu >> length);
  text.remove_prefix(1);
  for (; length > 1 && !text.empty() && (text.front() & 0xC0) == 0x80; --length) {
    character = character << 6 | (text.front() & 0x3F);
    text.remove_prefix(1);
  }
  return character;
}

bool isAscii(StringRef text) {
  // The loop has no early exit, so that the compiler can vectorize it.
  unsigned char bits = 0;
  for (char byte : text)
    bits |= static_cast<unsigned char>(byte);
  return bits < 0x80;
}

size_t countCharacters(StringRef text) {
  return static_cast<size_t>(
      std::count_if(text.begin(), text.end(), [](char byte) { return (byte & 0xC0) != 0x80; }));
}

unsigned getDisplayWidth(char32_t character) {
  // Switches to a UTF-8 locale, because `wcwidth` knows only the characters of the current locale.
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  locale_t own = uselocale(unicode);
  int width = wcwidth(static_cast<wchar_t>(character));
  uselocale(own);
  return width < 0 ? 1 : static_cast<unsigned>(width);
}

}  // namespace dosk
