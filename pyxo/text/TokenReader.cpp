/*
 * Turns positions in a text into locations and error messages, and answers questions that need
 * more tokens than the next one. Messages pass through `emitError`, which adds a note to the first
 * error if a string of several lines ends shortly before it. The searches run on separate lexers,
 * so they don't change the next token.
 */
#include "pyxo/text/TokenReader.h"

#include <algorithm>

namespace pyxo::detail {

namespace {

/// The name of a missing token in messages.
std::string getSpelling(TokenKind kind) {
  // Arrows and ellipses have several characters, but `punctuation` holds only the first one, so
  // they must be handled before the loop.
  switch (kind) {
  case TokenKind::Value:
    return "a value such as '%0'";
  case TokenKind::Block:
    return "a block such as '^bb0'";
  case TokenKind::Arrow:
    return "'->'";
  case TokenKind::Ellipsis:
    return "'...'";
  default:
    break;
  }
  for (size_t i = 0; i < punctuation.size(); ++i)
    if (kind == getPunctuationKind(i))
      return {'\'', punctuation[i], '\''};
  return "another token";
}

}  // namespace

Location TokenReader::getLocation(SourcePosition position) {
  ++locationCount;
  if (!buffer) {
    ownBuffer = std::make_unique<SourceBuffer>(context, name.str(), text.str());
    buffer = ownBuffer.get();
  }
  return buffer->at(position.getOffset());
}

InFlightDiagnostic TokenReader::emitError(SourcePosition position, dosk::Twine message) {
  InFlightDiagnostic error = pyxo::emitError(getLocation(position), message);
  if (std::exchange(reportedError, true))
    return error;
  // If a closing quote is missing, the string continues to the next quote, and the error is found only after
  // that. So a note shows where the string begins.
  if (std::optional<SourcePosition> string = findLongString(position))
    error.attachNote(getLocation(*string)) << "this string spans several lines";
  return error;
}

std::optional<SourcePosition> TokenReader::findLongString(SourcePosition position) const {
  const char *place = text.data() + position.getOffset();
  // In the first line, `rfind` returns `npos`, and adding 1 wraps to 0, the start of the text. No
  // token begins before that, so nothing is found.
  const char *line = text.data() + text.take_front(position.getOffset()).rfind('\n') + 1;
  // Reads the text from its start. Otherwise, it would be unknown which quotes begin a string.
  Lexer fromStart(text);
  Token next = fromStart.next();
  while (next.getEnd() < line)
    next = fromStart.next();
  bool isLong = next.begin < line && line < next.getEnd() && next.getEnd() <= place;
  return isLong ? std::optional(getPosition(next.begin)) : std::nullopt;
}

dosk::ParseResult TokenReader::reportMissing(TokenKind kind, dosk::StringRef others,
                                             std::optional<SourcePosition> open) {
  if (token.is(TokenKind::OpenString))
    return emitError("string has no closing quote");
  if (isTypeMissing())
    return reportMissingType();
  InFlightDiagnostic error = emitExpected(others) << getSpelling(kind);
  if (open && token.is(TokenKind::End))
    error.attachNote(getLocation(*open)) << "this '" << text[open->getOffset()] << "' is still open";
  return error;
}

bool TokenReader::isCompletionWanted() const {
  if (!completion)
    return false;
  // Both ends count: the request matches in the space before the next token, inside it and
  // directly behind it.
  const char *place = text.data() + completion->offset;
  return previousEnd <= place && place <= token.getEnd();
}

// The next token must be a "<". Then `open` is not empty at any ">", because the search ends as
// soon as it becomes empty.
const char *TokenReader::findClosingBracket() {
  auto isBefore = [](const std::pair<const char *, const char *> &pair, const char *place) {
    return pair.first < place;
  };
  auto known = std::lower_bound(brackets.begin(), brackets.end(), token.begin, isBefore);
  if (known != brackets.end() && known->first == token.begin)
    return known->second;

  brackets.clear();
  std::vector<size_t> open;
  Lexer rest = lexer;
  for (Token next = token; !next.is(TokenKind::End); next = rest.next()) {
    if (next.is(TokenKind::Less)) {
      open.push_back(brackets.size());
      brackets.emplace_back(next.begin, nullptr);
    } else if (next.is(TokenKind::Greater)) {
      // In `<a<b>>`, the first ">" completes pair 1, and the second completes pair 0 and ends the
      // search. A later call at the inner "<" finds pair 1 in the list.
      brackets[open.back()].second = next.begin;
      open.pop_back();
      if (open.empty())
        return next.begin;
    }
  }
  // Unclosed brackets stay in the list with a null end, so later calls for them return null
  // without another search.
  return nullptr;
}

}  // namespace pyxo::detail
