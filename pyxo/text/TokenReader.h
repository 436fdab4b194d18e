#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/SourceBuffer.h"
#include "pyxo/text/Lexer.h"
#include "pyxo/text/Parser.h"
#include "pyxo/text/SourcePosition.h"

namespace pyxo::detail {

/// Reads a text token by token, and reports errors in it.
class TokenReader {
public:
  TokenReader(PYXOContext *context, dosk::StringRef name, dosk::StringRef text, SourceBuffer *buffer,
              const CompletionRequest *completion)
      : completion(completion),
        context(context),
        name(name),
        text(text),
        buffer(buffer),
        lexer(text),
        token(lexer.next()),
        previousEnd(text.data()) {}

  PYXOContext *getContext() const { return context; }
  dosk::StringRef getText() const { return text; }

  /// The next token.
  const Token &peek() const { return token; }
  bool isNext(TokenKind kind) const { return token.is(kind); }
  void consume() {
    previousEnd = token.getEnd();
    token = lexer.next();
  }
  bool consumeIf(TokenKind kind) {
    if (!token.is(kind))
      return false;
    consume();
    return true;
  }
  /// Continues at another position of the text.
  void moveTo(const char *position) {
    previousEnd = position;
    lexer.setPosition(position);
    token = lexer.next();
  }
  /// The end of the last consumed token, or the position that `moveTo` went to.
  const char *getPreviousEnd() const { return previousEnd; }
  /// Whether a line ends between the last token and the next one. Most line ends directly follow the last
  /// token, so this is checked first.
  bool isInNewLine() const {
    return *previousEnd == '\n' ||
           dosk::StringRef(previousEnd, static_cast<size_t>(token.begin - previousEnd)).contains('\n');
  }
  /// Returns a lexer for the tokens behind the next one. Consumes nothing.
  Lexer lookAhead() const { return lexer; }
  dosk::ParseResult expect(TokenKind kind) {
    if (token.is(kind)) {
      consume();
      return dosk::success();
    }
    return reportMissing(kind);
  }
  /// `others` stands before the missing token in the message, as in "expected ',' or ']'". If `kind` is a
  /// closing bracket, `open` is the position of the opening one. If the text has ended, a note shows this
  /// position.
  [[gnu::cold]] dosk::ParseResult reportMissing(TokenKind kind, dosk::StringRef others = {},
                                                std::optional<SourcePosition> open = std::nullopt);

  // Positions and messages.

  SourcePosition getPosition(const char *place) const {
    return SourcePosition(static_cast<uint64_t>(place - text.data()));
  }
  /// The position of the next token. At the end of the text, this is the end of the last token, so that
  /// messages show the line of that token, not an empty line after it.
  SourcePosition getPosition() const {
    return getPosition(token.is(TokenKind::End) ? previousEnd : token.begin);
  }
  Location getLocation(SourcePosition position);
  /// Must be called if the result of reading may contain locations. Otherwise, these locations become invalid
  /// when the reader is destroyed.
  void keepLocations() {
    if (ownBuffer)
      SourceBuffer::add(std::move(ownBuffer));
  }
  [[gnu::cold]] InFlightDiagnostic emitError(SourcePosition position, dosk::Twine message = {});
  /// Reports an error at the next token.
  [[gnu::cold]] InFlightDiagnostic emitError(dosk::Twine message) {
    return emitError(getPosition(), message);
  }
  /// Reports "expected " and the missing text: at the next token, or at the end of the last token if the next
  /// token is in another line.
  [[gnu::cold]] InFlightDiagnostic emitExpected(dosk::StringRef missing) {
    return emitError(isInNewLine() ? getPosition(previousEnd) : getPosition()) << "expected " << missing;
  }
  /// Whether this reader has reported an error. If so, the text must be rejected, even if a later function
  /// succeeds.
  bool hasReportedError() const { return reportedError; }

  /// Remembers that an optional type is absent, as in `{a = 1 : i3x}`: the next token is the colon, and
  /// `place` is `i3x`. If the next token then turns out to be unexpected, the error is reported at `place`,
  /// because the type is missing or misspelled.
  void noteAbsentType(const char *place) { absentType = {place, token.begin}; }
  bool isTypeMissing() const { return token.begin == absentType.nextToken; }
  [[gnu::cold]] dosk::ParseResult reportMissingType() {
    return emitError(getPosition(absentType.place), "expected a type");
  }

  /// Whether code completion was requested for the next token.
  bool isCompletionWanted() const;
  void offerWords(dosk::ArrayRef<dosk::StringRef> words) { completion->offer(words); }

  /// The position of the ">" that closes the "<" at the next token. Null if there is none.
  const char *findClosingBracket();

protected:
  const CompletionRequest *const completion;
  /// Counts the locations and messages that were created. If the number grows while an attribute is read, the
  /// attribute may depend on its position in the text.
  size_t locationCount = 0;

private:
  /// Finds a string of several lines that ends before `position`, in the same line.
  std::optional<SourcePosition> findLongString(SourcePosition position) const;

  PYXOContext *context;
  dosk::StringRef name;
  dosk::StringRef text;
  /// If no buffer was passed to the constructor, it is created for the first message or location.
  SourceBuffer *buffer;
  std::unique_ptr<SourceBuffer> ownBuffer;

  Lexer lexer;
  Token token;
  const char *previousEnd;

  bool reportedError = false;
  struct {
    const char *place = nullptr;
    const char *nextToken = nullptr;
  } absentType;
  /// The angle brackets that the last search has found, as pairs of positions, sorted by the opening bracket.
  /// Thanks to this list, nested attributes don't search the same text again.
  std::vector<std::pair<const char *, const char *>> brackets;
};

}  // namespace pyxo::detail
