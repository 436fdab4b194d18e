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

/// The tokens of one character each.
constexpr std::array<TokenKind, 256> punctuation = [] {
  std::array<TokenKind, 256> kinds{};
  kinds.fill(TokenKind::Unknown);
  kinds[':'] = TokenKind::Colon;
  kinds[','] = TokenKind::Comma;
  kinds['='] = TokenKind::Equal;
  kinds['<'] = TokenKind::Less;
  kinds['>'] = TokenKind::Greater;
  kinds['('] = TokenKind::LeftParenthesis;
  kinds[')'] = TokenKind::RightParenthesis;
  kinds['['] = TokenKind::LeftSquare;
  kinds[']'] = TokenKind::RightSquare;
  kinds['{'] = TokenKind::LeftBrace;
  kinds['}'] = TokenKind::RightBrace;
  kinds['?'] = TokenKind::Question;
  kinds['+'] = TokenKind::Plus;
  kinds['*'] = TokenKind::Star;
  kinds['/'] = TokenKind::Slash;
  kinds['|'] = TokenKind::VerticalBar;
  return kinds;
}();

/// The text ends with a zero byte, which has no flags, so this needs no limit.
const char *skip(const char *position, CharacterFlag flag) {
  while (characterFlags[static_cast<unsigned char>(*position)] & flag)
    ++position;
  return position;
}

}  // namespace

void Lexer::skipBlanksAndComments() {
  while (true) {
    position = skip(position, Blank);
    if (position[0] != '/' || position[1] != '/')
      return;
    const void *lineFeed = std::memchr(position, '\n', static_cast<size_t>(end - position));
    position = lineFeed ? static_cast<const char *>(lineFeed) : end;
  }
}

Token Lexer::next() {
  skipBlanksAndComments();
  const char *begin = position;
  if (begin == end)
    return finish(TokenKind::End, begin);

  char c = *position++;
  if (TokenKind kind = punctuation[static_cast<unsigned char>(c)]; kind != TokenKind::Unknown)
    return finish(kind, begin);
  if (beginsKeyword(c)) {
    // Between sizes, as in `4x4xf32`, an "x" stands for itself.
    bool isSeparator = c == 'x' && begin != start && isDigit(begin[-1]);
    if (!isSeparator)
      position = skip(position, KeywordPart);
    return finish(TokenKind::Keyword, begin);
  }
  switch (c) {
  case '%':
    return readName(TokenKind::Value, begin, /*mayBeNumber=*/true);
  case '^':
    return readName(TokenKind::Block, begin, /*mayBeNumber=*/true);
  case '!':
    return readName(TokenKind::TypeName, begin, /*mayBeNumber=*/false);
  case '#':
    if (isDigit(*position)) {
      position = skip(position, Digit);
      return finish(TokenKind::ResultNumber, begin);
    }
    return readName(TokenKind::AttributeName, begin, /*mayBeNumber=*/false);
  case '@':
    if (*position != '"')
      return readName(TokenKind::Symbol, begin, /*mayBeNumber=*/false);
    ++position;
    return readString(begin).is(TokenKind::String) ? finish(TokenKind::Symbol, begin)
                                                   : finish(TokenKind::OpenString, begin);
  case '"':
    return readString(begin);
  case '-':
    if (*position == '>') {
      ++position;
      return finish(TokenKind::Arrow, begin);
    }
    return isDigit(*position) ? readNumber(begin) : finish(TokenKind::Unknown, begin);
  case '.':
    if (position[0] == '.' && position[1] == '.') {
      position += 2;
      return finish(TokenKind::Ellipsis, begin);
    }
    return finish(TokenKind::Unknown, begin);
  default:
    return isDigit(c) ? readNumber(begin) : finish(TokenKind::Unknown, begin);
  }
}

/// Digits, and for a float a point with digits after it, then perhaps an exponent.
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

/// Any byte may stand in a string, line feeds and zeros included.
Token Lexer::readString(const char *begin) {
  // Strings may hold megabytes: the next quote is looked for once, and then what is escaped before it.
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
  return finish(TokenKind::String, begin);
}

Token Lexer::readName(TokenKind kind, const char *begin, bool mayBeNumber) {
  if (beginsKeyword(*position))
    position = skip(position, KeywordPart);
  else if (mayBeNumber && isDigit(*position))
    position = skip(position, Digit);
  else
    return finish(TokenKind::Unknown, begin);
  return finish(kind, begin);
}

}  // namespace pyxo::detail
