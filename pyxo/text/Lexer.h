#pragma once

#include "dosk/StringRef.h"
#include "pyxo/text/Token.h"

namespace pyxo::detail {

/// Splits a text into tokens. Its only state is the position, so a copy can read the following tokens again.
class Lexer {
public:
  /// The text must be followed by a zero byte.
  explicit Lexer(dosk::StringRef text)
      : start(text.data()), end(text.data() + text.size()), position(text.data()) {}

  void setPosition(const char *newPosition) { position = newPosition; }

  Token next();

private:
  // A separate function, so that `next` needs to save no registers.
  [[gnu::noinline]] Token nextAfterComments();
  Token finish(TokenKind kind, const char *begin) const { return Token(kind, begin, position); }
  Token readNumber(const char *begin);
  [[gnu::noinline]] Token readString(TokenKind kind, const char *begin);
  /// Reads the name behind a sign such as "%". Returns a token of the given kind, or `Unknown` if no name
  /// follows.
  Token readName(TokenKind kind, const char *begin);

  const char *start;
  const char *end;
  const char *position;
};

}  // namespace pyxo::detail
