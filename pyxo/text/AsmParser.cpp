#include "pyxo/text/AsmParser.h"

#include <algorithm>

#include "dosk/APFloat.h"
#include "dosk/Base64.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/text/BuiltinReader.h"
#include "pyxo/text/OpAsmDialectInterface.h"
#include "pyxo/text/OperationReader.h"
#include "pyxo/text/StringLiteral.h"

namespace pyxo {

using detail::Token;
using detail::TokenKind;
using dosk::ArrayRef;
using dosk::failure;
using dosk::ParseResult;
using dosk::StringRef;
using dosk::success;

namespace {

bool contains(ArrayRef<StringRef> words, StringRef word) {
  return std::find(words.begin(), words.end(), word) != words.end();
}

/// The opening and closing token of each `ListDelimiter`, in the order of the enumeration.
constexpr std::pair<TokenKind, TokenKind> delimiters[] = {
    {TokenKind::End, TokenKind::End},
    {TokenKind::LeftSquare, TokenKind::RightSquare},
    {TokenKind::LeftSquare, TokenKind::RightSquare},
    {TokenKind::LeftParenthesis, TokenKind::RightParenthesis},
    {TokenKind::Less, TokenKind::Greater},
    {TokenKind::LeftBrace, TokenKind::RightBrace},
};

/// Consumes the next token and returns its text. If code completion was requested here, consumes nothing and
/// returns an empty text.
StringRef takeKeyword(detail::TextReader &reader) {
  if (reader.isCompletionWanted())
    return "";
  StringRef keyword = reader.peek().getText();
  reader.consume();
  return keyword;
}

}  // namespace

PYXOContext *AsmParser::getContext() const { return reader.getContext(); }
Builder AsmParser::getBuilder() const { return Builder(reader.getContext()); }

// Positions and messages.

SourcePosition AsmParser::getCurrentLocation() const { return reader.getPosition(); }
SourcePosition AsmParser::getNameLocation() const { return reader.nameLocation; }
Location AsmParser::getLocation(SourcePosition position) const { return reader.getLocation(position); }
InFlightDiagnostic AsmParser::emitError(SourcePosition position, dosk::Twine text) {
  return reader.emitError(position, text);
}

// Punctuation.

ParseResult AsmParser::parseToken(TokenKind kind) { return reader.expect(kind); }
ParseResult AsmParser::parseOptionalToken(TokenKind kind) { return success(reader.consumeIf(kind)); }

ParseResult AsmParser::parseDimensionSeparator() {
  ParseResult result = parseOptionalDimensionSeparator();
  return result ? reader.emitExpected("'x'") : result;
}

ParseResult AsmParser::parseOptionalDimensionSeparator() {
  if (!reader.isNext(TokenKind::Keyword) || *reader.peek().begin != 'x')
    return failure();
  reader.moveTo(reader.peek().begin + 1);
  return success();
}

// Words.

ParseResult AsmParser::parseKeyword(const StringRef &word, dosk::Twine extra) {
  if (succeeded(parseOptionalKeyword(word)))
    return success();
  return reader.emitExpected("'") << word << "'" << extra;
}

bool AsmParser::isKeywordNext() const {
  return reader.isNext(TokenKind::Keyword) &&
         !(isInOperation && static_cast<detail::OperationReader &>(reader).opensNextPart());
}

bool AsmParser::isStringNext() const {
  // A string before "(" is the name of the next operation, unless it was claimed.
  return reader.isNext(TokenKind::String) && !(isInOperation && reader.peek().begin != claimedString &&
                                               reader.lookAhead().next().is(TokenKind::LeftParenthesis));
}

void AsmParser::claimString() { claimedString = reader.peek().begin; }

ParseResult AsmParser::parseKeyword(StringRef *keyword) {
  if (!reader.isNext(TokenKind::Keyword) && !reader.isCompletionWanted())
    return reader.emitError("expected valid keyword");
  *keyword = takeKeyword(reader);
  return success();
}

ParseResult AsmParser::parseOptionalKeyword(const StringRef &word) {
  if (!reader.isNext(TokenKind::Keyword) || reader.peek().getText() != word)
    return failure();
  reader.consume();
  return success();
}

ParseResult AsmParser::parseOptionalKeyword(StringRef *keyword) {
  if (!isKeywordNext() && !reader.isCompletionWanted())
    return failure();
  *keyword = takeKeyword(reader);
  return success();
}

ParseResult AsmParser::parseOptionalKeyword(StringRef *keyword, ArrayRef<StringRef> allowedWords) {
  if (!reader.isNext(TokenKind::Keyword) || !contains(allowedWords, reader.peek().getText()))
    return failure();
  *keyword = reader.peek().getText();
  reader.consume();
  return success();
}

ParseResult AsmParser::parseKeywordOrString(std::string &text) {
  if (reader.isNext(TokenKind::String))
    return parseString(text);
  if (!reader.isNext(TokenKind::Keyword))
    return reader.emitError("expected valid keyword or string");
  text = reader.peek().getText();
  reader.consume();
  return success();
}

ParseResult AsmParser::parseOptionalKeywordOrString(std::string &text) {
  if (!isKeywordNext() && !isStringNext())
    return failure();
  return parseKeywordOrString(text);
}

ParseResult AsmParser::parseOptionalKeywordOrString(std::string &text, ArrayRef<StringRef> allowedWords) {
  std::optional<std::string> next;
  if (reader.isNext(TokenKind::Keyword))
    next = reader.peek().getText();
  else if (isStringNext())
    if (auto decoded = detail::decodeEscaped(reader.peek().getStringLiteral()); !decoded.unknownEscape)
      next = std::move(decoded.bytes);
  if (!next || !contains(allowedWords, *next))
    return failure();
  text = std::move(*next);
  reader.consume();
  return success();
}

void AsmParser::offerExpectedTokens(ArrayRef<StringRef> words) {
  if (reader.isCompletionWanted())
    reader.offerWords(words);
}

// Numbers, strings and bytes.

void AsmParser::reportMissingInteger() { reader.emitError("expected integer value"); }

OptionalParseResult AsmParser::parseIntegerInRange(int64_t minimum, uint64_t maximum, bool isDecimal,
                                                   uint64_t &result) {
  if (!reader.isNext(TokenKind::Integer))
    return std::nullopt;
  SourcePosition start = reader.getPosition();
  detail::IntegerLiteral literal = detail::readIntegerLiteral(reader, isDecimal);
  uint64_t magnitude = literal.magnitude;
  uint64_t largest = literal.isNegative ? uint64_t(0) - static_cast<uint64_t>(minimum) : maximum;
  if (literal.isTooLarge || magnitude > largest)
    return reader.emitError(start, "integer value too large");
  result = literal.isNegative ? uint64_t(0) - magnitude : magnitude;
  return success();
}

OptionalParseResult AsmParser::parseBoolean(int64_t minimum, bool isDecimal, bool &result) {
  if (succeeded(parseOptionalKeyword("true"))) {
    result = true;
    return success();
  }
  if (succeeded(parseOptionalKeyword("false"))) {
    result = false;
    return success();
  }
  uint64_t value = 0;
  OptionalParseResult read = parseIntegerInRange(minimum, 1, isDecimal, value);
  result = value != 0;
  return read;
}

ParseResult AsmParser::parseFloat(const dosk::fltSemantics &semantics, dosk::APFloat &result) {
  if (!reader.isNext(TokenKind::Float) && !reader.isNext(TokenKind::Integer))
    return reader.emitExpected("floating-point value");
  return detail::readFloatLiteral(reader, semantics, result);
}

ParseResult AsmParser::parseString(std::string &text) {
  if (!reader.isNext(TokenKind::String))
    return reader.isNext(TokenKind::OpenString) ? reader.reportMissing(TokenKind::String)
                                                : reader.emitError("expected string");
  return detail::readStringLiteral(reader, text);
}

ParseResult AsmParser::parseOptionalString(std::string &text) {
  return isStringNext() ? parseString(text) : ParseResult(failure());
}

ParseResult AsmParser::parseBase64Bytes(std::vector<char> &bytes) {
  SourcePosition start = reader.getPosition();
  std::string text;
  if (parseString(text))
    return failure();
  if (failed(dosk::decodeBase64(text, bytes)))
    return reader.emitError(start, "expected a string with base64 text");
  return success();
}

// Types.

ParseResult AsmParser::parseType(Type &result) {
  result = reader.readType();
  return success(static_cast<bool>(result));
}

OptionalParseResult AsmParser::parseOptionalType(Type &result) {
  if (reader.beginsType())
    return parseType(result);
  if (reader.isNext(TokenKind::Keyword))
    reader.noteAbsentType(reader.peek().begin);
  return std::nullopt;
}

ParseResult AsmParser::parseTypeList(dosk::SmallVectorImpl<Type> &types) {
  Type first;
  OptionalParseResult result = parseOptionalType(first);
  // Only a type could begin with "(" here, and this one is incomplete.
  if (!result.has_value())
    return reader.isNext(TokenKind::LeftParenthesis) ? reader.emitError("expected a type")
                                                     : ParseResult(success());
  if (*result)
    return failure();
  types.push_back(first);
  while (reader.consumeIf(TokenKind::Comma))
    if (parseType(types.emplace_back()))
      return failure();
  return success();
}

ParseResult AsmParser::parseColonTypeList(dosk::SmallVectorImpl<Type> &types) {
  if (parseColon())
    return failure();
  return parseCommaSeparatedList([&] { return parseType(types.emplace_back()); });
}

ParseResult AsmParser::parseArrowTypeList(dosk::SmallVectorImpl<Type> &types) {
  if (parseArrow())
    return failure();
  if (!reader.isNext(TokenKind::LeftParenthesis))
    return parseType(types.emplace_back());
  return parseCommaSeparatedList(ListDelimiter::Parentheses, [&] { return parseType(types.emplace_back()); });
}

ParseResult AsmParser::reportWrongType(SourcePosition start, Type type, StringRef expectedName) {
  InFlightDiagnostic error = reader.emitError(start, "invalid kind of type specified");
  if (!expectedName.empty())
    error << ": expected " << expectedName << ", but found " << type;
  return error;
}

// Attributes.

ParseResult AsmParser::parseAttribute(Attribute &result, Type type) {
  result = reader.readAttribute(type);
  return success(static_cast<bool>(result));
}

OptionalParseResult AsmParser::parseOptionalAttribute(Attribute &result, Type type) {
  if (!reader.beginsAttribute() || (reader.isNext(TokenKind::String) && !isStringNext()))
    return std::nullopt;
  const char *begin = reader.peek().begin;
  if (parseAttribute(result, type))
    return failure();
  // In an operation, leaves a location unread, because it is the location of the operation itself.
  if (!isInOperation || !isa<LocationAttr>(result))
    return success();
  result = Attribute();
  reader.moveTo(begin);
  return std::nullopt;
}

OptionalParseResult AsmParser::parseOptionalAttribute(StringAttr &result, Type type) {
  if (!isStringNext() && !isa<StringAttr>(reader.peekAlias()))
    return std::nullopt;
  return parseAttribute(result, type);
}

OptionalParseResult AsmParser::parseOptionalAttribute(SymbolRefAttr &result, Type type) {
  if (!reader.isNext(TokenKind::Symbol) && !isa<SymbolRefAttr>(reader.peekAlias()))
    return std::nullopt;
  return parseAttribute(result, type);
}

OptionalParseResult AsmParser::parseOptionalAttributeWithoutBrace(Attribute &result, Type type) {
  // A "{" begins the dictionary of the operation.
  if (isInOperation && reader.isNext(TokenKind::LeftBrace))
    return std::nullopt;
  return parseOptionalAttribute(result, type);
}

ParseResult AsmParser::reportWrongAttribute(SourcePosition start) {
  return reader.emitError(start, "invalid kind of attribute specified");
}

ParseResult AsmParser::reportWrongOptionalAttribute(SourcePosition start, Attribute attribute,
                                                    StringRef expectedName) {
  return reader.emitError(start, "expected attribute of type '")
         << expectedName << "', but found attribute '" << attribute << "'";
}

ParseResult AsmParser::parseSymbolName(StringAttr &result) {
  if (succeeded(parseOptionalSymbolName(result)))
    return success();
  // The symbol name is invalid. This has already been reported.
  if (reader.isNext(TokenKind::Symbol))
    return failure();
  return reader.emitError("expected valid '@'-identifier for symbol name");
}

ParseResult AsmParser::parseOptionalSymbolName(StringAttr &result) {
  if (!reader.isNext(TokenKind::Symbol))
    return failure();
  result = detail::readSymbolName(reader);
  return success(static_cast<bool>(result));
}

/// Reads the body of an attribute or type that is written without its prefix. Returns null after an error.
template <class Read>
static auto readBareBody(detail::TextReader &reader, bool isInOperation, const Read &read) {
  detail::TextReader::NestedLevel level(reader, /*isBody=*/true);
  // In brackets, a string or location can't belong to the operation around the body, or to the next one.
  bool isInBrackets = std::any_of(std::begin(delimiters), std::end(delimiters),
                                  [&](const auto &delimiter) { return reader.isNext(delimiter.first); });
  AsmParser parser(reader, isInOperation && !isInBrackets);
  return level.check() ? decltype(read(parser))() : read(parser);
}

ParseResult AsmParser::parseAttributeWithFallback(Attribute &result, Type type,
                                                  dosk::function_ref<Attribute(AsmParser &, Type)> parseBody,
                                                  bool isDenseArray) {
  // A full attribute or an alias begins with "#". Only dense arrays have another full form; their short form
  // begins with "[".
  bool isFull =
      isDenseArray ? !reader.isNext(TokenKind::LeftSquare) : reader.isNext(TokenKind::AttributeName);
  auto readBody = [&](AsmParser &parser) { return parseBody(parser, type); };
  result = isFull ? reader.readAttribute(type) : readBareBody(reader, isInOperation, readBody);
  return success(static_cast<bool>(result));
}

ParseResult AsmParser::parseTypeWithFallback(Type &result, dosk::function_ref<Type(AsmParser &)> parseBody) {
  result = reader.isNext(TokenKind::TypeName) ? reader.readType() : parseBareType(parseBody);
  return success(static_cast<bool>(result));
}

Type AsmParser::parseBareType(dosk::function_ref<Type(AsmParser &)> parseBody) {
  return readBareBody(reader, isInOperation, parseBody);
}

// Lists, dictionaries, locations and resources.

ParseResult AsmParser::parseCommaSeparatedList(ListDelimiter delimiter,
                                               dosk::function_ref<ParseResult()> parseElement) {
  if (delimiter == ListDelimiter::OptionalSquare && !reader.isNext(TokenKind::LeftSquare))
    return success();
  auto [open, close] = delimiters[static_cast<size_t>(delimiter)];
  bool isDelimited = delimiter != ListDelimiter::None;
  SourcePosition start = reader.getPosition();
  if (isDelimited) {
    if (reader.expect(open))
      return failure();
    if (reader.consumeIf(close))
      return success();
  }
  do {
    if (parseElement())
      return failure();
  } while (reader.consumeIf(TokenKind::Comma));
  return !isDelimited || reader.consumeIf(close) ? success() : reader.reportMissing(close, "',' or ", start);
}

ParseResult AsmParser::parseOptionalAttributeDictionary(NamedAttrList &attributes) {
  if (!reader.isNext(TokenKind::LeftBrace) ||
      (isInOperation && static_cast<detail::OperationReader &>(reader).opensRegion()))
    return success();
  uncheckedDictionary = reader.getPosition();
  return detail::readDictionary(reader, attributes);
}

ParseResult AsmParser::parseOptionalAttributeDictionaryWithKeyword(NamedAttrList &attributes) {
  SourcePosition start = reader.getPosition();
  if (failed(parseOptionalKeyword("attributes")))
    return success();
  uncheckedDictionary = start;
  return detail::readDictionary(reader, attributes);
}

ParseResult AsmParser::parseOptionalLocationSpecifier(std::optional<Location> &result) {
  if (!reader.isNext(TokenKind::AttributeName) && !reader.beginsLocation())
    return success();
  SourcePosition start = reader.getPosition();
  Attribute attribute = reader.readAttribute(Type());
  if (!attribute)
    return failure();
  LocationAttr location = dyn_cast<LocationAttr>(attribute);
  if (!location)
    return reader.emitError(start, "expected a location");
  result = Location(location);
  return success();
}

dosk::FailureOr<AsmDialectResourceHandle> AsmParser::parseResourceHandle(StringRef dialectName) {
  SourcePosition start = reader.getPosition();
  Dialect *dialect = getContext()->getOrLoadDialect(dialectName);
  if (!dialect)
    return reader.emitError(start, "dialect '") << dialectName << "' is unknown";
  std::string key;
  if (parseKeywordOrString(key))
    return failure();
  return reader.getResourceHandle(dialect, key, start);
}

// Recursive types.

dosk::LogicalResult AsmParser::startCyclicParse(Type type) {
  auto &types = reader.cyclicTypes;
  if (std::find(types.begin(), types.end(), type) != types.end())
    return failure();
  types.push_back(type);
  return success();
}
void AsmParser::endCyclicParse() { reader.cyclicTypes.pop_back(); }

// Dialects without attributes or types.

Attribute Dialect::parseAttribute(DialectAsmParser &parser, Type) const {
  parser.emitError(parser.getNameLocation(), "dialect '") << getNamespace() << "' can't read attributes";
  return Attribute();
}
Type Dialect::parseType(DialectAsmParser &parser) const {
  parser.emitError(parser.getNameLocation(), "dialect '") << getNamespace() << "' can't read types";
  return Type();
}

}  // namespace pyxo
