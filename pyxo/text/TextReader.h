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

/// Reads a text token by token. Contains the current position, and the aliases and resources that were read
/// so far. All parsers of a text refer to the same reader. It reads aliases and the attributes and types of
/// dialects. BuiltinReader.h declares functions for the attributes and types of the framework.
class TextReader {
public:
  /// The text must not change or move while it is read, and a zero byte must follow it.
  TextReader(PYXOContext *context, dosk::StringRef name, dosk::StringRef text, SourceBuffer *buffer = nullptr,
             const CompletionRequest *completion = nullptr);

  PYXOContext *getContext() const { return context; }
  dosk::StringRef getText() const { return text; }

  // Tokens.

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
  /// The end of the last consumed token.
  const char *getPreviousEnd() const { return previousEnd; }
  /// Whether the next token is the first in its line. Most line ends directly follow the last token, so they
  /// are checked first.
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
  /// `others` begins the list of expected tokens in the message: with `',' or `, a missing "]" gives
  /// "expected ',' or ']'". If a closing bracket is missing at the end of the text, `open` is the position of
  /// the opening one, which the message then also shows.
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
  /// The position of the operation name, attribute or type that is being read.
  SourcePosition nameLocation;

  // Attributes and types.

  /// Returns null after an error. See `AsmParser::parseAttribute` for `expected`.
  Attribute readAttribute(Type expected);
  Type readType();
  /// Returns the result of an earlier read if the same text follows again, which is frequent in programs.
  /// Otherwise, calls `read`. The text is found by a hash of its beginning, up to the character `end` but at
  /// most `length` bytes. In alias definitions, always calls `read`.
  template <class Handle>
  Handle readOnce(char end, size_t length, dosk::function_ref<Handle()> read);
  /// Whether the next token begins an attribute or type. False for keywords that the framework doesn't
  /// define.
  bool beginsAttribute() const;
  bool beginsType() const { return beginsType(token, lexer); }
  /// Remembers the word that was found in place of an optional type.
  void noteAbsentType(const Token &word) {
    if (word.is(TokenKind::Keyword))
      missingType = {word.begin, word.begin};
  }
  /// Whether nothing was read since an optional type was found to be absent. If the next token is unexpected,
  /// the type is missing or misspelled.
  bool isTypeMissing() const { return token.begin == missingType.unread; }
  [[gnu::cold]] dosk::ParseResult reportMissingType() {
    return emitError(getPosition(missingType.place), "expected a type");
  }
  /// Whether the next token begins a location of the framework or is the alias of any location.
  bool beginsLocation();
  /// The attribute whose alias is the next token. Null if there is none.
  Attribute peekAlias();

  /// A type that follows an attribute after ":". `begin` is the position of the ":".
  struct TypeSuffix {
    Type type;
    const char *begin = nullptr;
    const char *end = nullptr;
  };
  /// Reads a suffix if the next tokens are a colon and the beginning of a type.
  dosk::ParseResult readTypeSuffix(TypeSuffix &suffix);
  /// Finds the suffix behind the body in angle brackets that begins at the next token. Consumes nothing.
  dosk::ParseResult findTypeSuffixAfterBrackets(TypeSuffix &suffix);
  /// Skips a suffix that was already read.
  void skipTypeSuffix(const TypeSuffix &suffix) {
    if (suffix.type && token.begin == suffix.begin)
      moveTo(suffix.end);
  }

  /// Reads the definitions of aliases at the beginning of the text.
  dosk::ParseResult readAliases();
  /// From now on, finds aliases and resources in `shared` and adds new ones to it. `shared` must outlive the
  /// reader.
  void useNames(AliasesAndResources &shared) { names = &shared; }
  /// Adds to `ProgramSize::impliedSize`. Fails if the program is then too large in proportion to the length
  /// of its text.
  dosk::ParseResult addImpliedSize(uint64_t size, SourcePosition position);
  /// Counts memory that an attribute needs for wide integers. Must be called inside `readStored`.
  dosk::ParseResult addStoredSize(uint64_t size, SourcePosition position) {
    names->size.storedSize += size;
    return addImpliedSize(0, position);
  }
  /// Reads an attribute that may contain wide integers, and counts them only if the attribute is new.
  Attribute readStored(dosk::function_ref<Attribute()> read);
  /// Returns the dialect's handle for a resource. Declares the resource when its key is used for the first
  /// time.
  dosk::FailureOr<AsmDialectResourceHandle> getResourceHandle(Dialect *dialect, dosk::StringRef key,
                                                              SourcePosition position);

  /// Counts a level of nesting as long as the object exists. Each attribute, type and list in a text creates
  /// one, so that no text can exhaust the stack. `isBody`: a body that is written without a prefix such as
  /// `#test.`. It is counted in `bodyDepth` instead of `depth`, because `readTypeSuffix` takes a `depth`
  /// above 1 to mean that it is inside another attribute.
  class NestedLevel {
  public:
    explicit NestedLevel(TextReader &reader, bool isBody = false)
        : reader(reader), depth(isBody ? reader.bodyDepth : reader.depth) {
      ++depth;
    }
    ~NestedLevel() { --depth; }
    NestedLevel(const NestedLevel &) = delete;
    /// Fails if the text is nested too deeply.
    dosk::ParseResult check() { return reader.checkDepth(0); }

  private:
    TextReader &reader;
    unsigned &depth;
  };

  /// Whether code completion was requested for the next token.
  bool isCompletionWanted() const;
  void offerWords(dosk::ArrayRef<dosk::StringRef> words) { completion->offer(words); }

  /// The types whose bodies are being read. They may contain themselves.
  dosk::SmallVector<Type, 4> cyclicTypes;

private:
  /// Finds a string that ends before the position in the same line, but begins in an earlier line.
  std::optional<SourcePosition> findLongString(SourcePosition position) const;

  template <class Handle>
  using Alias = AliasesAndResources::Alias<Handle>;
  dosk::ParseResult readAlias();
  /// Returns the alias for `value`, with the size and the nesting depth of its text. Must be called directly
  /// after the last token of the definition was read. `aliasedBefore` is the value of
  /// `ProgramSize::impliedSize` before the definition.
  template <class ValueT>
  Alias<ValueT> measureAlias(dosk::StringRef alias, ValueT value, uint64_t aliasedBefore);
  /// Fails if an attribute or type with this number of levels would be nested too deeply here.
  dosk::ParseResult checkDepth(unsigned levels) {
    // The text of an attribute or type may have a few more levels than the attribute or type itself.
    constexpr unsigned mostLevelsOfText = mostLevels + 8;
    unsigned reached = depth + bodyDepth + levels;
    if (reached <= deepestLevel)
      return dosk::success();
    deepestLevel = reached;
    return reached <= mostLevelsOfText ? dosk::success() : emitError("text is nested too deeply");
  }
  /// Consumes the name of the alias. Returns null after an error.
  template <class ValueT>
  ValueT useAlias(const Alias<ValueT> &alias);

  bool beginsType(const Token &first, Lexer rest) const;
  Attribute readDialectAttribute(Type expected);
  Attribute readDialectAttributeWithType(Dialect &dialect, Type expected);
  Attribute readDialectAttributeBody(Dialect &dialect, Type type);
  Type readDialectType();
  /// Returns the dialect of `#name.` or `!name.` and consumes this prefix. Returns null after an error.
  Dialect *enterDialectValue();
  const char *findClosingBracket();

  PYXOContext *context;
  dosk::StringRef name;
  dosk::StringRef text;
  /// If no buffer was passed to the constructor, it is created for the first message or location.
  SourceBuffer *buffer;
  std::unique_ptr<SourceBuffer> ownBuffer;
  const CompletionRequest *completion;
  bool reportedError = false;
  unsigned depth = 0;
  unsigned bodyDepth = 0;
  /// The deepest level so far in the current definition of an alias, or in all operations.
  unsigned deepestLevel = 0;
  /// Whether the definitions of aliases have ended and the operations have begun.
  bool isBehindAliases = false;

  Lexer lexer;
  Token token;
  const char *previousEnd;
  /// Set when an optional type is absent: `place` is the position for an error message, `unread` the
  /// beginning of the next token.
  struct {
    const char *place = nullptr;
    const char *unread = nullptr;
  } missingType;

  /// A text and its result, see `readOnce`. If several texts have the same hash, only the last one is stored.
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
  /// The number of locations and messages that were created. `readOnce` doesn't remember text that creates
  /// any.
  size_t locationCount = 0;
  AliasesAndResources ownNames;
  AliasesAndResources *names = &ownNames;
  /// The angle brackets that the last search has found, as pairs of positions, sorted by the opening bracket.
  /// Thanks to this list, nested attributes don't search the same text again.
  std::vector<std::pair<const char *, const char *>> brackets;
  /// Maps the position of an attribute's body to the type suffix behind it. Only for bodies without brackets.
  std::unordered_map<const char *, TypeSuffix> knownSuffixes;
};

}  // namespace pyxo::detail
