#pragma once

#include <cstdint>
#include <tuple>
#include <unordered_map>
#include <vector>

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Nesting.h"
#include "pyxo/ir/SourceBuffer.h"
#include "pyxo/text/AliasesAndResources.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/Lexer.h"
#include "pyxo/text/Parser.h"

namespace pyxo::detail {

/// A text with the place in it that has been reached, and what has been learnt on the way: aliases and
/// resources. Parsers refer to one of these. It reads whatever begins with a sign of its own; the words that
/// the framework gives a meaning are in BuiltinReader.h.
class TextReader {
public:
  /// The text stays where it is while it is read, and a zero byte follows it.
  TextReader(PYXOContext *context, dosk::StringRef name, dosk::StringRef text, SourceBuffer *buffer = nullptr,
             const CompletionRequest *completion = nullptr);

  PYXOContext *getContext() const { return context; }
  dosk::StringRef getText() const { return text; }

  // Tokens.

  /// The next one.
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
  /// Goes on at any place of the text.
  void moveTo(const char *position) {
    previousEnd = position;
    lexer.setPosition(position);
    token = lexer.next();
  }
  /// Where the last consumed token ended.
  const char *getPreviousEnd() const { return previousEnd; }
  /// Whether the next token is the first in its line. Most lines end directly after a token.
  bool isInNewLine() const {
    return *previousEnd == '\n' ||
           dosk::StringRef(previousEnd, static_cast<size_t>(token.begin - previousEnd)).contains('\n');
  }
  /// Tokens from the one after the next on, without consuming any.
  Lexer lookAhead() const { return lexer; }
  dosk::ParseResult expect(TokenKind kind) {
    if (token.is(kind)) {
      consume();
      return dosk::success();
    }
    return reportMissing(kind);
  }
  /// `others` says what else could stand there, as in "',' or ". A bracket that is missing at the end of the
  /// text may belong anywhere: the message then shows the one at `open`.
  [[gnu::cold]] dosk::ParseResult reportMissing(TokenKind kind, dosk::StringRef others = {},
                                                std::optional<SourcePosition> open = std::nullopt);

  // Places and messages.

  SourcePosition getPosition(const char *place) const {
    return SourcePosition(static_cast<uint64_t>(place - text.data()));
  }
  SourcePosition getPosition() const { return getPosition(token.begin); }
  Location getLocation(SourcePosition position);
  /// For what was read successfully and may hold locations: they stay valid when the reader ends.
  void keepLocations() {
    if (ownBuffer)
      SourceBuffer::add(std::move(ownBuffer));
  }
  [[gnu::cold]] InFlightDiagnostic emitError(SourcePosition position, dosk::Twine message = {});
  /// At the next token.
  [[gnu::cold]] InFlightDiagnostic emitError(dosk::Twine message) {
    return emitError(getPosition(), message);
  }
  /// Reports "expected " and the missing text: at the next token, or at the end of the last one if the next
  /// one is in another line.
  [[gnu::cold]] InFlightDiagnostic emitExpected(dosk::StringRef missing) {
    return emitError(isInNewLine() ? getPosition(previousEnd) : getPosition()) << "expected " << missing;
  }
  /// Whether any error was reported through this reader: the text is not accepted then, whatever was made of
  /// it.
  bool hasReportedError() const { return reportedError; }
  /// Where the operation's name stands, or the attribute or type begins, that is being read.
  SourcePosition nameLocation;

  // Values.

  /// Null after an error. For `expected` see `AsmParser::parseAttribute`.
  Attribute readAttribute(Type expected);
  Type readType();
  /// Programs repeat themselves: what was read behind the aliases is known by its text. It is looked for by
  /// what stands before `end`, or by as many bytes as mostly tell such texts apart; `read` reads what isn't
  /// there.
  template <class Handle>
  Handle readOnce(char end, size_t length, dosk::function_ref<Handle()> read);
  /// Whether the next token begins an attribute or type. A keyword that is foreign to the framework begins
  /// neither.
  bool beginsAttribute() const;
  bool beginsType() const { return beginsType(token, lexer); }
  /// Remembers the word that was found in place of an optional type. Reading continues at `unread`.
  void noteAbsentType(const Token &place, const char *unread) {
    if (place.is(TokenKind::Keyword))
      misspelledType = {place.begin, unread};
  }
  /// Whether nothing was read after that word was found. If nothing else can read it, it is a misspelled
  /// type.
  bool isMisspelledType() const { return token.begin == misspelledType.unread; }
  [[gnu::cold]] dosk::ParseResult reportMisspelledType() {
    return emitError(getPosition(misspelledType.begin), "expected a type");
  }
  /// Whether it is a location of the framework or an alias of any.
  bool beginsLocation();
  /// What the next token stands for, when it is an alias; else null.
  Attribute peekAlias();

  /// A type that follows an attribute after ":", and where.
  struct TypeSuffix {
    Type type;
    const char *begin = nullptr;
    const char *end = nullptr;
  };
  /// Reads one, if the next tokens are a colon and the beginning of a type.
  dosk::ParseResult readTypeSuffix(TypeSuffix &suffix);
  /// The one behind the bracketed body that begins at the next token. Consumes nothing.
  dosk::ParseResult findTypeSuffixAfterBrackets(TypeSuffix &suffix);
  /// Goes past a suffix that was found before.
  void skipTypeSuffix(const TypeSuffix &suffix) {
    if (suffix.type && token.begin == suffix.begin)
      moveTo(suffix.end);
  }

  /// The definitions in front of everything else.
  dosk::ParseResult readAliases();
  /// From here on, names are looked up there and added to it. It must outlive the reader.
  void useNames(AliasesAndResources &shared) { names = &shared; }
  /// Counts what the text makes without saying it. Fails when the program gets too large for the text.
  dosk::ParseResult addImpliedSize(uint64_t size, SourcePosition position);
  /// The handle that the dialect has declared for the key at the first meeting.
  dosk::FailureOr<AsmDialectResourceHandle> getResourceHandle(Dialect *dialect, dosk::StringRef key,
                                                              SourcePosition position);

  /// Counts a level of nesting while it lives. Each value that can hold others has one, so that no text can
  /// exhaust the stack. Bodies without prefix count apart, since what may follow a value depends on how deep
  /// it stands.
  class NestedLevel {
  public:
    explicit NestedLevel(TextReader &reader, bool isBody = false)
        : reader(reader), depth(isBody ? reader.bodyDepth : reader.depth) {
      ++depth;
    }
    ~NestedLevel() { --depth; }
    NestedLevel(const NestedLevel &) = delete;
    /// Fails when the text is nested too deeply.
    dosk::ParseResult check() { return reader.checkDepth(0); }

  private:
    TextReader &reader;
    unsigned &depth;
  };

  /// Whether somebody wants to know the words that can stand at the next token.
  bool isCompletionWanted() const;
  void offerWords(dosk::ArrayRef<dosk::StringRef> words) { completion->offer(words); }

  /// The types whose bodies are being read.
  dosk::SmallVector<Type, 4> cyclicTypes;

private:
  /// The string that ends in the line of the position, before it, and begins in an earlier line.
  std::optional<SourcePosition> findLongString(SourcePosition position) const;

  template <class Handle>
  using Alias = AliasesAndResources::Alias<Handle>;
  dosk::ParseResult readAlias();
  /// Belongs right after the definition's last token; `aliasedBefore` is what aliases stood for before it.
  template <class ValueT>
  Alias<ValueT> measureAlias(dosk::StringRef alias, ValueT value, uint64_t aliasedBefore);
  /// Fails when something with so many levels can't stand here.
  dosk::ParseResult checkDepth(unsigned levels) {
    // The text of a value may nest a little deeper than the value itself.
    constexpr unsigned mostLevelsOfText = mostLevels + 8;
    unsigned reached = depth + bodyDepth + levels;
    if (reached <= deepestLevel)
      return dosk::success();
    deepestLevel = reached;
    return reached <= mostLevelsOfText ? dosk::success() : emitError("text is nested too deeply");
  }
  /// Consumes the name. Null after an error.
  template <class ValueT>
  ValueT useAlias(const Alias<ValueT> &alias);

  bool beginsType(const Token &first, Lexer rest) const;
  Attribute readDialectAttribute(Type expected);
  Attribute readDialectAttributeWithType(Dialect &dialect, Type expected);
  Attribute readDialectAttributeBody(Dialect &dialect, Type type);
  Type readDialectType();
  /// The dialect of `#name.` or `!name.`; the next token then is what follows the prefix. Null after an
  /// error.
  Dialect *enterDialectValue();
  const char *findClosingBracket();

  PYXOContext *context;
  dosk::StringRef name;
  dosk::StringRef text;
  /// A text that was given for one value alone has one only when a message or location needs it.
  SourceBuffer *buffer;
  std::unique_ptr<SourceBuffer> ownBuffer;
  const CompletionRequest *completion;
  bool reportedError = false;
  unsigned depth = 0;
  unsigned bodyDepth = 0;
  /// What was reached in the definition that is being read, or in all operations.
  unsigned deepestLevel = 0;
  /// Whether all aliases are defined: operations have begun.
  bool isBehindAliases = false;

  Lexer lexer;
  Token token;
  const char *previousEnd;
  struct {
    const char *begin = nullptr;
    const char *unread = nullptr;
  } misspelledType;

  /// See `readOnce`. Of several texts in one place, the last is known.
  template <class Handle>
  struct KnownText {
    dosk::StringRef text;
    Handle value;
  };
  template <class Handle>
  struct KnownTexts {
    std::vector<KnownText<Handle>> texts;
    size_t latest = 0;
  };
  std::tuple<KnownTexts<DictionaryAttr>, KnownTexts<FunctionType>> knownTexts;
  /// How many locations and messages there were.
  size_t locationCount = 0;
  AliasesAndResources ownNames;
  AliasesAndResources *names = &ownNames;
  /// The pairs of angle brackets inside the outermost one that was looked through, in the order of the
  /// opening ones, so that nested attributes don't look through the same text again.
  std::vector<std::pair<const char *, const char *>> brackets;
  /// What was found after attributes whose body is not in brackets, by the place of that body.
  std::unordered_map<const char *, TypeSuffix> knownSuffixes;
};

}  // namespace pyxo::detail
