#include "pyxo/text/Lexer.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "pyxo/text/Keyword.h"

namespace pyxo::detail {

namespace {

enum CharacterFlag : uint8_t { Blank = 1, KeywordPart = 2, Digit = 4 };

constexpr std::array<uint8_t, 256> characterFlags = [] {
  std::array<uint8_t, 256> flags{};
  for (int i = 0; i < 256; ++i) {
    char c = static_cast<char>(i);
    if (c == ' ' || c == '\t' || c == '\n' || c == '\r')
      flags[i] |= Blank;
    if (continuesKeyword(c))
      flags[i] |= KeywordPart;
    if (isDigit(c))
      flags[i] |= Digit;
  }
  return flags;
}();

/// The kind of a token by its first character. If a character can begin several kinds, this is the most
/// common one: for example, a number begins as an integer.
constexpr std::array<TokenKind, 256> beginnings = [] {
  std::array<TokenKind, 256> kinds{};
  kinds.fill(TokenKind::Unknown);
  for (int i = 0; i < 256; ++i) {
    if (beginsKeyword(static_cast<char>(i)))
      kinds[i] = TokenKind::Keyword;
    if (isDigit(static_cast<char>(i)))
      kinds[i] = TokenKind::Integer;
  }
  kinds['%'] = TokenKind::Value;
  kinds['^'] = TokenKind::Block;
  kinds['@'] = TokenKind::Symbol;
  kinds['#'] = TokenKind::AttributeName;
  kinds['!'] = TokenKind::TypeName;
  kinds['"'] = TokenKind::String;
  for (size_t i = 0; i < punctuation.size(); ++i)
    kinds[static_cast<unsigned char>(punctuation[i])] = getPunctuationKind(i);
  return kinds;
}();

/// Skips characters with this flag. Needs no limit: the text ends with a zero byte, which has no flags.
const char *skip(const char *position, CharacterFlag flag) {
  while (characterFlags[static_cast<unsigned char>(*position)] & flag)
    ++position;
  return position;
}

}  // namespace

Token Lexer::nextAfterComments() {
  while (position[0] == '/' && position[1] == '/') {
    const void *lineFeed = std::memchr(position, '\n', static_cast<size_t>(end - position));
    position = skip(lineFeed ? static_cast<const char *>(lineFeed) : end, Blank);
  }
  return next();
}

Token Lexer::next() {
  const char *begin = skip(position, Blank);
  position = begin + 1;
  TokenKind kind = beginnings[static_cast<unsigned char>(*begin)];
  // Punctuation, the most common kind of token.
  if (kind >= TokenKind::Colon)
    return finish(kind, begin);
  switch (kind) {
  case TokenKind::Keyword: {
    // An "x" behind a digit separates sizes, as in `4x4xf32`.
    bool isSeparator = *begin == 'x' && begin != start && isDigit(begin[-1]);
    if (!isSeparator)
      position = skip(position, KeywordPart);
    return finish(kind, begin);
  }
  case TokenKind::Integer:
    return readNumber(begin);
  case TokenKind::String:
    // Most strings are names, so this looks for the end of a name first.
    position = skip(position, KeywordPart);
    if (*position != '"')
      return readString(kind, begin);
    ++position;
    return finish(kind, begin);
  case TokenKind::Value:
  case TokenKind::Block:
  case TokenKind::AttributeName:
    if (!isDigit(*position))
      return readName(kind, begin);
    position = skip(position, Digit);
    return finish(kind == TokenKind::AttributeName ? TokenKind::ResultNumber : kind, begin);
  case TokenKind::TypeName:
    return readName(kind, begin);
  case TokenKind::Symbol:
    if (*position != '"')
      return readName(kind, begin);
    ++position;
    return readString(kind, begin);
  case TokenKind::Arrow:
    if (isDigit(*position))
      return readNumber(begin);
    if (*position != '>')
      return finish(TokenKind::Unknown, begin);
    ++position;
    return finish(kind, begin);
  case TokenKind::Ellipsis:
    if (position[0] != '.' || position[1] != '.')
      return finish(TokenKind::Unknown, begin);
    position += 2;
    return finish(kind, begin);
  case TokenKind::Slash:
    if (*position != '/')
      return finish(kind, begin);
    position = begin;
    return nextAfterComments();
  case TokenKind::Unknown:
    if (begin != end)
      return finish(kind, begin);
    position = begin;
    return finish(TokenKind::End, begin);
  default:
    return finish(kind, begin);
  }
}

/// Reads digits. A float has a point with digits behind it, and an optional exponent.
Token Lexer::readNumber(const char *begin) {
  position = skip(position, Digit);
  if (position[0] != '.' || !isDigit(position[1]))
    return finish(TokenKind::Integer, begin);
  position = skip(position + 1, Digit);
  if (*position == 'e' || *position == 'E') {
    const char *exponent = position + 1;
    if (*exponent == '+' || *exponent == '-')
      ++exponent;
    if (isDigit(*exponent))
      position = skip(exponent, Digit);
  }
  return finish(TokenKind::Float, begin);
}

/// A string can contain any byte, including line feeds and zeros.
Token Lexer::readString(TokenKind kind, const char *begin) {
  // A string may have megabytes, so this searches for the next quote first, and only then for escapes before
  // it.
  auto find = [](const char *from, const char *to, char c) {
    const void *found = std::memchr(from, c, static_cast<size_t>(to - from));
    return found ? static_cast<const char *>(found) : to;
  };
  const char *quote = find(position, end, '"');
  while (true) {
    const char *escape = find(position, quote, '\\');
    if (escape == quote)
      break;
    position = std::min(escape + 2, end);
    if (position > quote)
      quote = find(position, end, '"');
  }
  position = quote;
  if (quote == end)
    return finish(TokenKind::OpenString, begin);
  ++position;
  return finish(kind, begin);
}

Token Lexer::readName(TokenKind kind, const char *begin) {
  if (!beginsKeyword(*position))
    return finish(TokenKind::Unknown, begin);
  position = skip(position, KeywordPart);
  return finish(kind, begin);
}

}  // namespace pyxo::detail
