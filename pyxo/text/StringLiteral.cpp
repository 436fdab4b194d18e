#include "pyxo/text/StringLiteral.h"

#include <array>

#include "pyxo/text/Keyword.h"

namespace pyxo::detail {

namespace {

constexpr char hexDigits[] = "0123456789ABCDEF";

/// Whether a byte is written without an escape.
constexpr std::array<bool, 256> plainBytes = [] {
  std::array<bool, 256> plain = {};
  for (int byte = ' '; byte <= '~'; ++byte)
    plain[byte] = byte != '"' && byte != '\\';
  return plain;
}();

}  // namespace

void writeEscaped(dosk::StringRef bytes, dosk::raw_ostream &stream) {
  size_t begin = 0;
  for (size_t i = 0; i < bytes.size(); ++i) {
    char c = bytes[i];
    if (plainBytes[static_cast<unsigned char>(c)])
      continue;
    stream << dosk::StringRef(bytes.data() + begin, i - begin) << '\\';
    begin = i + 1;
    if (c == '"' || c == '\\')
      stream << c;
    else if (c == '\n')
      stream << 'n';
    else if (c == '\t')
      stream << 't';
    else
      stream << hexDigits[static_cast<unsigned char>(c) >> 4] << hexDigits[c & 15];
  }
  stream << dosk::StringRef(bytes.data() + begin, bytes.size() - begin);
}

std::optional<std::string> decodeEscaped(dosk::StringRef literal) {
  std::string bytes;
  bytes.reserve(literal.size());
  for (size_t i = 0; i < literal.size(); ++i) {
    if (literal[i] != '\\') {
      bytes += literal[i];
      continue;
    }
    if (++i == literal.size())
      return std::nullopt;
    switch (literal[i]) {
    case '"':
    case '\\':
      bytes += literal[i];
      continue;
    case 'n':
      bytes += '\n';
      continue;
    case 't':
      bytes += '\t';
      continue;
    }
    int high = getHexDigitValue(literal[i]);
    int low = i + 1 < literal.size() ? getHexDigitValue(literal[i + 1]) : -1;
    if (high < 0 || low < 0)
      return std::nullopt;
    bytes += static_cast<char>(high << 4 | low);
    ++i;
  }
  return bytes;
}

}  // namespace pyxo::detail
