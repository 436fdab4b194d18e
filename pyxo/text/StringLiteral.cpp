/*
 * Converts between raw bytes and the escaped text of a string literal. Both directions work byte
 * by byte, so `decodeEscaped` restores what `writeEscaped` was given, even if it isn't valid
 * UTF-8.
 */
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
    // Writes the pending run of plain bytes, from `begin` up to this byte, in one piece. The last
    // run is written after the loop.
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

DecodedString decodeEscaped(dosk::StringRef literal) {
  DecodedString decoded;
  std::string &bytes = decoded.bytes;
  bytes.reserve(literal.size());
  for (const char *next = literal.begin(); next != literal.end();) {
    if (*next != '\\') {
      bytes += *next++;
      continue;
    }
    dosk::StringRef escape(next + 1, static_cast<size_t>(literal.end() - next - 1));
    char kind = escape.empty() ? '\0' : escape[0];
    // These can't be confused with a hexadecimal escape, because neither `n` nor `t` is a
    // hexadecimal digit.
    if (kind == '"' || kind == '\\' || kind == 'n' || kind == 't') {
      bytes += kind == 'n' ? '\n' : kind == 't' ? '\t' : kind;
      next += 2;
      continue;
    }
    int high = getHexDigitValue(kind);
    // A literal that ends after the backslash or after one digit gets -1 here, and so counts as an
    // unknown escape.
    int low = escape.size() > 1 ? getHexDigitValue(escape[1]) : -1;
    if (high < 0 || low < 0) {
      decoded.unknownEscape = next;
      break;
    }
    bytes += static_cast<char>(high << 4 | low);
    next += 3;
  }
  return decoded;
}

}  // namespace pyxo::detail
