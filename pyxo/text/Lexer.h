#pragma once

#include "dosk/StringRef.h"
#include "pyxo/text/Token.h"

namespace pyxo::detail {

/// Cuts a text into tokens, one at a time. It has no state but its place, so reading again from an earlier
/// place costs nothing but the reading.
class Lexer {
public:
  /// A zero byte must follow the text.
  explicit Lexer(dosk::StringRef text)
      : start(text.data()), end(text.data() + text.size()), position(text.data()) {}

  void setPosition(const char *newPosition) { position = newPosition; }

  Token next();

private:
  // Apart, so that nothing has to be saved for the others.
  [[gnu::noinline]] Token nextAfterComments();
  Token finish(TokenKind kind, const char *begin) const { return Token(kind, begin, position); }
  Token readNumber(const char *begin);
  [[gnu::noinline]] Token readString(TokenKind kind, const char *begin);
  /// `kind` when a name follows the sign.
  Token readName(TokenKind kind, const char *begin);

  const char *start;
  const char *end;
  const char *position;
};

}  // namespace pyxo::detail
