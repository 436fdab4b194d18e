#include "pyxo/text/TextReader.h"

#include <algorithm>
#include <bit>

#include "pyxo/interfaces/TypedAttr.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Dialect.h"
#include "pyxo/text/AliasTable.h"
#include "pyxo/text/BuiltinReader.h"
#include "pyxo/text/Keyword.h"
#include "pyxo/text/OpAsmDialectInterface.h"

namespace pyxo::detail {

namespace {

/// The name of a missing token in messages.
std::string getSpelling(TokenKind kind) {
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

TextReader::TextReader(PYXOContext *context, dosk::StringRef name, dosk::StringRef text, SourceBuffer *buffer,
                       const CompletionRequest *completion)
    : context(context), name(name), text(text), buffer(buffer), completion(completion), lexer(text) {
  // How many results `readOnce` can remember. For a small text, one is enough. For large texts, more save
  // time: with only one, the benchmark `read/attributes` takes twice as long.
  size_t count = std::bit_ceil(std::clamp<size_t>(text.size() / 256, 1, 16384));
  std::apply([&](auto &...known) { (known.texts.resize(count), ...); }, knownTexts);
  ownNames.size.fileSize = text.size();
  moveTo(text.data());
}

// Locations and messages.

Location TextReader::getLocation(SourcePosition position) {
  ++locationCount;
  if (!buffer) {
    ownBuffer = std::make_unique<SourceBuffer>(context, name.str(), text.str());
    buffer = ownBuffer.get();
  }
  return buffer->at(position.getOffset());
}

InFlightDiagnostic TextReader::emitError(SourcePosition position, dosk::Twine message) {
  InFlightDiagnostic error = pyxo::emitError(getLocation(position), message);
  if (std::exchange(reportedError, true))
    return error;
  // If a closing quote is missing, the string continues to the next quote, and the error comes after that.
  if (std::optional<SourcePosition> string = findLongString(position))
    error.attachNote(getLocation(*string)) << "this string spans several lines";
  return error;
}

std::optional<SourcePosition> TextReader::findLongString(SourcePosition position) const {
  const char *place = text.data() + position.getOffset();
  const char *line = text.data() + text.take_front(position.getOffset()).rfind('\n') + 1;
  // Reads the text from its start. Otherwise, it is unknown which quotes begin a string.
  Lexer rest(text);
  Token next = rest.next();
  while (next.getEnd() < line)
    next = rest.next();
  bool isLong = next.begin < line && line < next.getEnd() && next.getEnd() <= place;
  return isLong ? std::optional(getPosition(next.begin)) : std::nullopt;
}

dosk::ParseResult TextReader::reportMissing(TokenKind kind, dosk::StringRef others,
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

bool TextReader::isCompletionWanted() const {
  if (!completion)
    return false;
  const char *place = text.data() + completion->offset;
  return previousEnd <= place && place <= token.getEnd();
}

// Types.

bool TextReader::beginsType(const Token &first, Lexer rest) const {
  if (first.is(TokenKind::Keyword))
    return isBuiltinTypeWord(first.getText());
  if (!first.is(TokenKind::LeftParenthesis))
    return first.is(TokenKind::TypeName);

  // Parentheses begin a function type only if an arrow follows them.
  for (unsigned open = 1; open != 0;) {
    Token next = rest.next();
    if (next.is(TokenKind::LeftParenthesis))
      ++open;
    else if (next.is(TokenKind::RightParenthesis))
      --open;
    else if (next.is(TokenKind::Value) || next.is(TokenKind::End))
      return false;
  }
  return rest.next().is(TokenKind::Arrow);
}

/// Whether the text of this attribute or type can't be the beginning of a longer one. A function type whose
/// only result is a type of another dialect can: `() -> !a.b` is the beginning of `() -> !a.b<1>`.
static bool isClosed(DictionaryAttr) { return true; }
static bool isClosed(FunctionType type) {
  dosk::ArrayRef<Type> results = type.getResults();
  return results.size() != 1 || &results[0].getDialect() == &type.getDialect();
}

template <class Handle>
Handle TextReader::readOnce(char end, size_t length, dosk::function_ref<Handle()> read) {
  // Inside the body of a type that contains itself, the same text may have another meaning.
  if (!isBehindAliases || !cyclicTypes.empty() || completion)
    return read();
  auto &[texts, latest] = std::get<KnownTexts<Handle>>(knownTexts);
  const char *begin = token.begin;
  dosk::StringRef rest = text.drop_front(getPosition().getOffset());
  auto isNextText = [&](const KnownText<Handle> &known) {
    return known.value && rest.starts_with(known.text) && !continuesKeyword(begin[known.text.size()]);
  };
  // Often, the text is the same as the previous one.
  bool isKnown = isNextText(texts[latest]);
  if (!isKnown) {
    dosk::StringRef beginning = rest.take_front(length);
    latest = static_cast<size_t>(hash_value(beginning.take_front(beginning.find(end)))) & (texts.size() - 1);
    isKnown = isNextText(texts[latest]);
  }
  KnownText<Handle> &known = texts[latest];
  if (isKnown) {
    if (checkDepth(known.value.getLevels()))
      return Handle();
    moveTo(begin + known.text.size());
    return known.value;
  }

  size_t locationsBefore = locationCount;
  uint64_t aliasedBefore = names->size.impliedSize;
  Handle value = read();
  if (value && isClosed(value) && locationCount == locationsBefore &&
      names->size.impliedSize == aliasedBefore)
    known = {dosk::StringRef(begin, static_cast<size_t>(previousEnd - begin)), value};
  return value;
}

template DictionaryAttr TextReader::readOnce(char, size_t, dosk::function_ref<DictionaryAttr()>);
template FunctionType TextReader::readOnce(char, size_t, dosk::function_ref<FunctionType()>);

Type TextReader::readType() {
  NestedLevel level(*this);
  if (level.check())
    return Type();
  if (token.is(TokenKind::TypeName))
    return readDialectType();
  if (token.is(TokenKind::LeftParenthesis))
    return readFunctionType(*this);
  if (token.is(TokenKind::Keyword))
    return readBuiltinType(*this);
  emitExpected("a type");
  return Type();
}

Dialect *TextReader::enterDialectValue() {
  const char *begin = token.begin + 1;
  dosk::StringRef prefix = token.getName().split('.').first;
  Dialect *dialect = context->getOrLoadDialect(prefix);
  if (!dialect) {
    emitError("dialect '") << prefix << "' is unknown";
    return nullptr;
  }
  moveTo(begin + prefix.size() + 1);
  return dialect;
}

// Aliases.

dosk::ParseResult TextReader::readAliases() {
  while (token.is(TokenKind::AttributeName) || token.is(TokenKind::TypeName))
    if (readAlias())
      return dosk::failure();
  isBehindAliases = true;
  return dosk::success();
}

dosk::ParseResult TextReader::readAlias() {
  bool isType = token.is(TokenKind::TypeName);
  dosk::StringRef alias = token.getName();
  if (alias.contains('.'))
    return emitError("the name of an alias has no '.'");
  if (isType ? names->types.find(alias) != nullptr : names->attributes.find(alias) != nullptr)
    return emitError("redefinition of alias '") << token.getText() << "'";
  consume();
  if (expect(TokenKind::Equal))
    return dosk::failure();
  uint64_t aliasedBefore = names->size.impliedSize;
  if (isType) {
    Type type = readType();
    if (type)
      names->types[alias] = measureAlias(alias, type, aliasedBefore);
    return dosk::success(static_cast<bool>(type));
  }
  Attribute attribute;
  if (readWholeAttribute(*this, attribute))
    return dosk::failure();
  names->attributes[alias] = measureAlias(alias, attribute, aliasedBefore);
  return dosk::success();
}

template <class ValueT>
TextReader::Alias<ValueT> TextReader::measureAlias(dosk::StringRef alias, ValueT value,
                                                   uint64_t aliasedBefore) {
  unsigned levels = std::exchange(deepestLevel, 0);
  // If the printer also writes an alias for `value`, uses of the alias don't count towards the size of the
  // program, see ProgramSize.
  if (!AliasSources(context).findWish(value).empty())
    return {value, 0, levels};
  uint64_t aliased = std::exchange(names->size.impliedSize, aliasedBefore) - aliasedBefore;
  return {value, aliased + static_cast<uint64_t>(previousEnd - alias.data()), levels};
}

dosk::ParseResult TextReader::addImpliedSize(uint64_t size, SourcePosition position) {
  names->size.impliedSize += size;
  return names->size.isTooLarge()
             ? emitError(position, "aliases or counts make the program too large for so short a text")
             : dosk::ParseResult(dosk::success());
}

Attribute TextReader::readStored(dosk::function_ref<Attribute()> read) {
  uint64_t storedBefore = names->size.storedSize;
  Attribute attribute = read();
  if (names->size.storedSize != storedBefore &&
      !names->storedAttributes.insert(attribute.getAsOpaquePointer()).second)
    names->size.storedSize = storedBefore;
  return attribute;
}

template <class ValueT>
ValueT TextReader::useAlias(const Alias<ValueT> &alias) {
  // Subtracts the outermost level of the attribute or type, since the reader has already counted a level for
  // the alias.
  if (addImpliedSize(alias.length, getPosition()) || checkDepth(alias.levels - 1))
    return ValueT();
  consume();
  return alias.value;
}

Type TextReader::readDialectType() {
  dosk::StringRef full = token.getName();
  SourcePosition start = getPosition();
  if (!full.contains('.')) {
    const Alias<Type> *alias = names->types.find(full);
    if (!alias) {
      emitError("undefined type alias '!") << full << "'";
      return Type();
    }
    return useAlias(*alias);
  }
  Dialect *dialect = enterDialectValue();
  if (!dialect)
    return Type();

  SourcePosition outerName = std::exchange(nameLocation, start);
  ErrorCounter errors;
  DialectAsmParser parser(*this);
  Type type = dialect->parseType(parser);
  nameLocation = outerName;
  if (!type && errors.getCount() == 0)
    emitError(start, "invalid type");
  return type;
}

// Attributes.

bool TextReader::beginsAttribute() const {
  switch (token.kind) {
  case TokenKind::Integer:
  case TokenKind::Float:
  case TokenKind::String:
  case TokenKind::Symbol:
  case TokenKind::AttributeName:
  case TokenKind::LeftSquare:
  case TokenKind::LeftBrace:
    return true;
  case TokenKind::Keyword:
    return isBuiltinAttributeWord(token.getText()) || isBuiltinTypeWord(token.getText());
  default:
    return beginsType();
  }
}

bool TextReader::beginsLocation() {
  return token.is(TokenKind::Keyword) ? isLocationWord(token.getText()) : isa<LocationAttr>(peekAlias());
}

Attribute TextReader::peekAlias() {
  const Alias<Attribute> *alias =
      token.is(TokenKind::AttributeName) ? names->attributes.find(token.getName()) : nullptr;
  return alias ? alias->value : Attribute();
}

Attribute TextReader::readAttribute(Type expected) {
  NestedLevel level(*this);
  if (level.check())
    return Attribute();
  return token.is(TokenKind::AttributeName) ? readDialectAttribute(expected)
                                            : readBuiltinAttribute(*this, expected);
}

dosk::ParseResult TextReader::readTypeSuffix(TypeSuffix &suffix) {
  if (!token.is(TokenKind::Colon))
    return dosk::success();
  Lexer rest = lexer;
  Token first = rest.next();
  // A fast path for integer types, the most frequent ones.
  if (first.is(TokenKind::Keyword))
    suffix = {getIntegerType(context, first.getText()), token.begin, first.getEnd()};
  if (suffix.type) {
    moveTo(suffix.end);
    return dosk::success();
  }
  // In the text of an operation, a function type after the attribute may be the next element of the form. It
  // is the attribute's type only if the attribute is nested in another one or in an alias definition.
  bool isInsideValue = !isBehindAliases || depth > 1;
  if (first.is(TokenKind::LeftParenthesis) && !isInsideValue)
    return dosk::success();
  if (!beginsType(first, rest)) {
    const char *end = token.getEnd();
    bool endsLine = dosk::StringRef(end, static_cast<size_t>(first.begin - end)).contains('\n');
    missingType = {endsLine ? end : first.begin, token.begin};
    return dosk::success();
  }
  suffix.begin = token.begin;
  previousEnd = token.getEnd();
  token = first;
  lexer = rest;
  suffix.type = readType();
  suffix.end = previousEnd;
  return dosk::success(static_cast<bool>(suffix.type));
}

dosk::ParseResult TextReader::findTypeSuffixAfterBrackets(TypeSuffix &suffix) {
  const char *begin = token.begin;
  const char *end = findClosingBracket();
  if (!end)
    return dosk::success();
  moveTo(end + 1);
  if (readTypeSuffix(suffix))
    return dosk::failure();
  moveTo(begin);
  return dosk::success();
}

Attribute TextReader::readDialectAttribute(Type expected) {
  dosk::StringRef full = token.getName();
  if (!full.contains('.')) {
    const Alias<Attribute> *alias = names->attributes.find(full);
    if (!alias) {
      emitError("undefined attribute alias '#") << full << "'";
      return Attribute();
    }
    return useAlias(*alias);
  }

  SourcePosition outerName = std::exchange(nameLocation, getPosition());
  Dialect *dialect = enterDialectValue();
  Attribute attribute = dialect ? readDialectAttributeWithType(*dialect, expected) : Attribute();
  nameLocation = outerName;
  return attribute;
}

/// Reads an attribute whose body may depend on the type behind it. If the body is a single word or in angle
/// brackets, the type is easy to find. Any other body must be read to find its end, and is read again if a
/// type follows.
Attribute TextReader::readDialectAttributeWithType(Dialect &dialect, Type expected) {
  // The type `none` means that the caller reads the colon itself.
  if (isa<NoneType>(expected))
    return readDialectAttributeBody(dialect, expected);

  const char *body = token.begin;
  TypeSuffix suffix;
  Token next = lookAhead().next();
  if (next.is(TokenKind::Less) || next.is(TokenKind::Colon)) {
    consume();
    if (next.is(TokenKind::Less) ? findTypeSuffixAfterBrackets(suffix) : readTypeSuffix(suffix))
      return Attribute();
    moveTo(body);
  }
  if (auto known = knownSuffixes.find(body); !suffix.type && known != knownSuffixes.end())
    suffix = known->second;

  Attribute attribute = readDialectAttributeBody(dialect, suffix.type ? suffix.type : expected);
  // The colon belongs to the attribute only if the attribute has a type.
  if (!attribute || !isa<TypedAttr>(attribute))
    return attribute;
  if (!suffix.type) {
    if (readTypeSuffix(suffix))
      return Attribute();
    if (!suffix.type)
      return attribute;
    knownSuffixes.emplace(body, suffix);
    moveTo(body);
    attribute = readDialectAttributeBody(dialect, suffix.type);
  }
  skipTypeSuffix(suffix);
  return attribute;
}

Attribute TextReader::readDialectAttributeBody(Dialect &dialect, Type type) {
  ErrorCounter errors;
  DialectAsmParser parser(*this);
  Attribute attribute = dialect.parseAttribute(parser, type);
  if (!attribute && errors.getCount() == 0)
    emitError(nameLocation, "invalid attribute");
  return attribute;
}

const char *TextReader::findClosingBracket() {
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
      brackets[open.back()].second = next.begin;
      open.pop_back();
      if (open.empty())
        return next.begin;
    }
  }
  return nullptr;
}

// Resources.

dosk::FailureOr<AsmDialectResourceHandle> TextReader::getResourceHandle(Dialect *dialect, dosk::StringRef key,
                                                                        SourcePosition position) {
  if (const AsmDialectResourceHandle *known = names->findResource(dialect, key))
    return *known;
  auto *dialectInterface = dialect->getInterface<OpAsmDialectInterface>();
  if (!dialectInterface)
    return emitError(position, "dialect '") << dialect->getNamespace() << "' has no resources";
  dosk::FailureOr<AsmDialectResourceHandle> handle = dialectInterface->declareResource(key);
  if (failed(handle))
    return emitError(position, "unknown resource '")
           << key << "' of dialect '" << dialect->getNamespace() << "'";
  names->addResource(dialect, key, *handle);
  return handle;
}

}  // namespace pyxo::detail
