#pragma once

#include <cstdint>

#include "dosk/StringRef.h"

namespace pyxo::detail {

enum class TokenKind : uint8_t {
  End,
  /// A character that begins no token, such as a "%" without a name. The parser reports it.
  Unknown,
  /// A string without a closing quote.
  OpenString,

  Keyword,
  Integer,
  Float,
  String,
  /// `%name`. The sign is part of the token, also in `^name`, `@name`, `#name` and `!name` below.
  Value,
  /// The `#1` that selects a result of a group.
  ResultNumber,
  Block,
  Symbol,
  AttributeName,
  TypeName,

  Arrow,
  Ellipsis,
  Slash,
  // The following tokens are single characters.
  Colon,
  Comma,
  Equal,
  Less,
  Greater,
  LeftParenthesis,
  RightParenthesis,
  LeftSquare,
  RightSquare,
  LeftBrace,
  RightBrace,
  Question,
  Plus,
  Star,
  VerticalBar,
};

/// The first characters of `Arrow` and the following kinds, in order.
constexpr dosk::StringRef punctuation = "-./:,=<>()[]{}?+*|";
constexpr TokenKind getPunctuationKind(size_t index) {
  return static_cast<TokenKind>(static_cast<size_t>(TokenKind::Arrow) + index);
}
static_assert(getPunctuationKind(punctuation.size() - 1) == TokenKind::VerticalBar);

/// A token, as a view of the text. Small enough to be passed in two registers.
struct Token {
  Token() = default;
  Token(TokenKind kind, const char *begin, const char *end)
      : begin(begin), kind(kind), size(static_cast<uint64_t>(end - begin) & 0xFF'FFFF'FFFF'FFFF) {}

  const char *begin = nullptr;
  TokenKind kind = TokenKind::End;
  uint64_t size : 56 = 0;

  bool is(TokenKind other) const { return kind == other; }
  const char *getEnd() const { return begin + size; }
  dosk::StringRef getText() const { return {begin, size}; }
  /// The text without the sign at the beginning.
  dosk::StringRef getName() const { return getText().drop_front(); }
  /// The text between the quotes of a string.
  dosk::StringRef getStringLiteral() const { return getText().drop_front().drop_back(); }
};

}  // namespace pyxo::detail
