#pragma once

#include <cstdint>

#include "dosk/StringRef.h"

namespace pyxo::detail {

/// What a piece of text is, before anybody knows what it means.
enum class TokenKind : uint8_t {
  End,
  /// No token begins so; the lexer leaves it to the parser to complain.
  Unknown,
  /// A string whose closing quote is missing.
  OpenString,

  Keyword,
  Integer,
  Float,
  String,
  /// `%name`, `^name`, `@name`, `#name` and `!name`; the sign is part of the token.
  Value,
  /// The `#1` that picks a result out of a group.
  ResultNumber,
  Block,
  Symbol,
  AttributeName,
  TypeName,

  Arrow,
  Ellipsis,
  Slash,
  // From here on, one character is the whole token.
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

/// What `Arrow` and the kinds behind it begin with.
constexpr dosk::StringRef punctuation = "-./:,=<>()[]{}?+*|";
constexpr TokenKind getPunctuationKind(size_t index) {
  return static_cast<TokenKind>(static_cast<size_t>(TokenKind::Arrow) + index);
}
static_assert(getPunctuationKind(punctuation.size() - 1) == TokenKind::VerticalBar);

/// A token is a view of the text it was read from. It fits into two registers.
struct Token {
  Token() = default;
  Token(TokenKind kind, const char *begin, const char *end)
      : begin(begin), kind(kind), size(static_cast<uint64_t>(end - begin)) {}

  const char *begin = nullptr;
  TokenKind kind = TokenKind::End;
  uint64_t size : 56 = 0;

  bool is(TokenKind other) const { return kind == other; }
  const char *getEnd() const { return begin + size; }
  dosk::StringRef getText() const { return {begin, size}; }
  /// Without the sign that names begin with, or without the quotes of a string.
  dosk::StringRef getName() const { return getText().drop_front(); }
  dosk::StringRef getStringLiteral() const { return getText().drop_front().drop_back(); }
};

}  // namespace pyxo::detail
