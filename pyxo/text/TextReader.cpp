/*
 * Reads types, attributes, alias definitions and resource handles by recursive descent. `readType`
 * and `readAttribute` count a nesting level, and then choose by the current token between the
 * builtin readers, an alias and the parser of a dialect. `readAliases` has to run before the rest
 * of the text is read: it fills the alias tables and sets `isBehindAliases`, which turns on the
 * cache in `readOnce` and changes which types `readTypeSuffix` accepts. Uses of aliases add to
 * `names->size`, which limits how far a short text can expand.
 */
#include "pyxo/text/TextReader.h"

#include "pyxo/interfaces/TypedAttr.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/Dialect.h"
#include "pyxo/text/AliasTable.h"
#include "pyxo/text/BuiltinReader.h"
#include "pyxo/text/OpAsmDialectInterface.h"

namespace pyxo::detail {

TextReader::TextReader(PYXOContext *context, dosk::StringRef name, dosk::StringRef text, SourceBuffer *buffer,
                       const CompletionRequest *completion)
    : TokenReader(context, name, text, buffer, completion), readerCaches(text.size(), text.size()) {
  // The limit in ProgramSize depends on this length. A text of 200000 bytes may imply 20000000
  // more, while one of 1000 bytes gets the fixed minimum of 10485760.
  ownNames.size.fileSize = text.size();
}

// Types.

bool TextReader::beginsType(const Token &first, Lexer rest) const {
  if (first.is(TokenKind::Keyword))
    return isBuiltinTypeWord(first.getText());
  if (!first.is(TokenKind::LeftParenthesis))
    return first.is(TokenKind::TypeName);

  // Parentheses begin a function type only if an arrow follows them.
  for (unsigned open = 1; open != 0;) {
    // `first` is the parenthesis that is already counted in `open`, and `rest` is a copy, so the
    // reader itself doesn't move. For `(i32, (i1) -> i8) -> i8`, `open` goes from 1 to 2, 1 and 0,
    // and then the arrow follows. A value such as `%a` can't be part of a type and ends the search
    // early; the end of the text must also end it, or the loop would run on.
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

/// False if the text of this attribute or type can be the beginning of a longer one: `() -> !a.b` is the
/// beginning of `() -> !a.b<1>`. This only concerns function types with a single result of another dialect.
static bool isClosed(DictionaryAttr) { return true; }
static bool isClosed(FunctionType type) {
  dosk::ArrayRef<Type> results = type.getResults();
  return results.size() != 1 || &results[0].getDialect() == &type.getDialect();
}

// Returns the attribute or type at the current position, from the cache if the same text was read
// before, and otherwise by calling `read`. `end` and `length` only select the characters that are
// hashed. A bad choice makes the cache less useful but not wrong, since `find` compares the whole
// text.
template <class Handle>
Handle TextReader::readOnce(char end, size_t length, dosk::function_ref<Handle()> read) {
  // Inside the body of a type that contains itself, the same text may have another meaning.
  if (!isBehindAliases || !cyclicTypes.empty() || completion)
    return read();
  dosk::StringRef rest = getText().drop_front(getPosition().getOffset());
  auto [known, isKnown] = std::get<ReaderCache<Handle>>(readerCaches).find(rest, end, length);
  if (isKnown) {
    // A hit skips the depth checks inside `read`, and the text may now be nested deeper than when
    // it was stored.
    if (checkDepth(known->value.getLevels()))
      return Handle();
    moveTo(rest.data() + known->text.size());
    return known->value;
  }

  // A hit would skip the effects of `read` on these counters. So a text is only remembered if
  // reading it changed neither: otherwise, repeated uses of an alias in it would no longer count
  // towards the size.
  size_t locationsBefore = locationCount;
  uint64_t aliasedBefore = names->size.impliedSize;
  // Nested calls may fill the same entry meanwhile, but `known` stays valid, because the cache
  // never resizes its entries.
  Handle value = read();
  if (value && isClosed(value) && locationCount == locationsBefore &&
      names->size.impliedSize == aliasedBefore)
    *known = {rest.take_front(static_cast<size_t>(getPreviousEnd() - rest.data())), value};
  return value;
}

// The template is defined only in this source file, so other files can use just the instantiations
// listed here.
template DictionaryAttr TextReader::readOnce(char, size_t, dosk::function_ref<DictionaryAttr()>);
template FunctionType TextReader::readOnce(char, size_t, dosk::function_ref<FunctionType()>);

Type TextReader::readType() {
  NestedLevel level(*this);
  if (level.check())
    return Type();
  if (peek().is(TokenKind::TypeName))
    return readDialectType();
  if (peek().is(TokenKind::LeftParenthesis))
    return readFunctionType(*this);
  if (peek().is(TokenKind::Keyword))
    return readBuiltinType(*this);
  emitExpected("a type");
  return Type();
}

// Splits the name token behind the dialect. For `!test.pair<i32>`, `begin` is behind the `!`, and
// the reader moves on by 4 + 1 characters, so that the next token begins at `pair`. The name must
// contain a dot, which both callers check.
Dialect *TextReader::readDialectPrefix() {
  const char *begin = peek().begin + 1;
  dosk::StringRef prefix = peek().getName().split('.').first;
  Dialect *dialect = getContext()->getOrLoadDialect(prefix);
  if (!dialect) {
    emitError("dialect '") << prefix << "' is unknown";
    return nullptr;
  }
  moveTo(begin + prefix.size() + 1);
  return dialect;
}

// Aliases.

dosk::ParseResult TextReader::readAliases() {
  while (peek().is(TokenKind::AttributeName) || peek().is(TokenKind::TypeName))
    if (readAlias())
      return dosk::failure();
  isBehindAliases = true;
  return dosk::success();
}

dosk::ParseResult TextReader::readAlias() {
  bool isType = peek().is(TokenKind::TypeName);
  dosk::StringRef alias = peek().getName();
  // The dot tells names apart: `!a.b` belongs to dialect `a`, and `!a` is an alias.
  if (alias.contains('.'))
    return emitError("the name of an alias has no '.'");
  if (isType ? names->types.find(alias) != nullptr : names->attributes.find(alias) != nullptr)
    return emitError("redefinition of alias '") << peek().getText() << "'";
  consume();
  if (expect(TokenKind::Equal))
    return dosk::failure();
  uint64_t aliasedBefore = names->size.impliedSize;
  if (isType) {
    Type type = readType();
    // Stored only after the definition was read, so an alias can refer to earlier aliases but not
    // to itself.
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

template <class Handle>
TextReader::Alias<Handle> TextReader::measureAlias(dosk::StringRef alias, Handle value,
                                                   uint64_t aliasedBefore) {
  // Reset, so that the next definition measures only its own levels.
  unsigned levels = std::exchange(deepestLevel, 0);
  // If the printer also writes an alias for `value`, uses of the alias don't count towards the size of the
  // program, see ProgramSize.
  if (!AliasSources(getContext()).findWish(value).empty())
    return {value, 0, levels};
  // A definition costs nothing until it is used, so the total goes back to its earlier value. The
  // alias keeps the cost of one use: its own text plus what nested aliases added. If `!a` costs
  // 20, `!b = !d.pair<!a, !a>` costs 40 + 19 = 59, counted from the `b`. Chains of aliases that
  // double each time are thus measured without being expanded.
  uint64_t aliased = std::exchange(names->size.impliedSize, aliasedBefore) - aliasedBefore;
  return {value, aliased + static_cast<uint64_t>(getPreviousEnd() - alias.data()), levels};
}

dosk::ParseResult TextReader::addImpliedSize(uint64_t size, SourcePosition position) {
  names->size.impliedSize += size;
  return names->size.isTooLarge()
             ? emitError(position, "aliases or counts make the program too large for so short a text")
             : dosk::ParseResult(dosk::success());
}

template <class Handle>
Handle TextReader::useAlias(const Alias<Handle> &alias) {
  // Subtracts the outermost level of the attribute or type, since the reader has already counted a level for
  // the alias.
  if (addImpliedSize(alias.length, getPosition()) || checkDepth(alias.levels - 1))
    return Handle();
  // Follows the checks, so that their errors refer to the name of the alias.
  consume();
  return alias.value;
}

Type TextReader::readDialectType() {
  dosk::StringRef full = peek().getName();
  SourcePosition start = getPosition();
  if (!full.contains('.')) {
    const Alias<Type> *alias = names->types.find(full);
    if (!alias) {
      emitError("undefined type alias '!") << full << "'";
      return Type();
    }
    return useAlias(*alias);
  }
  Dialect *dialect = readDialectPrefix();
  if (!dialect)
    return Type();

  // Types nested in this one set `nameLocation` to their own names, so the outer value is put back
  // afterwards.
  SourcePosition outerName = std::exchange(nameLocation, start);
  ErrorCounter errors;
  DialectAsmParser parser(*this);
  Type type = dialect->parseType(parser);
  nameLocation = outerName;
  // A parser that fails without an error still has to produce one, but a second error for the same
  // type would only distract.
  if (!type && errors.getCount() == 0)
    emitError(start, "invalid type");
  return type;
}

// Attributes.

bool TextReader::beginsAttribute() const {
  switch (peek().kind) {
  case TokenKind::Integer:
  case TokenKind::Float:
  case TokenKind::String:
  case TokenKind::Symbol:
  case TokenKind::AttributeName:
  case TokenKind::LeftSquare:
  case TokenKind::LeftBrace:
    return true;
  case TokenKind::Keyword:
    // A type can stand where an attribute is expected, so the words of builtin types count too.
    return isBuiltinAttributeWord(peek().getText()) || isBuiltinTypeWord(peek().getText());
  default:
    return beginsType();
  }
}

bool TextReader::beginsLocation() {
  return peek().is(TokenKind::Keyword) ? isLocationWord(peek().getText()) : isa<LocationAttr>(peekAlias());
}

// Looks up the alias without consuming it or counting a use. Returns null for any other token and
// for an undefined alias, and reports no error.
Attribute TextReader::peekAlias() {
  const Alias<Attribute> *alias =
      peek().is(TokenKind::AttributeName) ? names->attributes.find(peek().getName()) : nullptr;
  return alias ? alias->value : Attribute();
}

Attribute TextReader::readAttribute(Type expected) {
  NestedLevel level(*this);
  if (level.check())
    return Attribute();
  return peek().is(TokenKind::AttributeName) ? readDialectAttribute(expected)
                                             : readBuiltinAttribute(*this, expected);
}

// Reads a colon and a type, if they come next. Without a type, this still succeeds and leaves the
// colon unread. Callers must test `suffix.type`, because the fast path can set the positions even
// if it finds no type.
dosk::ParseResult TextReader::readTypeSuffix(TypeSuffix &suffix) {
  if (!peek().is(TokenKind::Colon))
    return dosk::success();
  Lexer rest = lookAhead();
  Token first = rest.next();
  // A fast path for integer types, the most frequent ones.
  if (first.is(TokenKind::Keyword))
    suffix = {getIntegerType(getContext(), first.getText()), peek().begin, first.getEnd()};
  if (suffix.type) {
    moveTo(suffix.end);
    return dosk::success();
  }
  // In the text of an operation, a function type after the attribute may be the next element of the form. It
  // is the attribute's type only if the attribute is nested in another one or in an alias definition.
  bool isNested = !isBehindAliases || depth > 1;
  if (first.is(TokenKind::LeftParenthesis) && !isNested)
    return dosk::success();
  if (!beginsType(first, rest)) {
    const char *end = peek().getEnd();
    // If the next token is on a later line, the absent type is noted right behind the colon rather
    // than at that token.
    bool endsLine = dosk::StringRef(end, static_cast<size_t>(first.begin - end)).contains('\n');
    noteAbsentType(endsLine ? end : first.begin);
    return dosk::success();
  }
  suffix.begin = peek().begin;
  consume();
  suffix.type = readType();
  suffix.end = getPreviousEnd();
  return dosk::success(static_cast<bool>(suffix.type));
}

// Reads the type behind a body in angle brackets, and then returns to the beginning of the body.
// The dialect needs this type as an argument before it parses the body.
dosk::ParseResult TextReader::findTypeSuffix(TypeSuffix &suffix) {
  const char *begin = peek().begin;
  if (const char *end = peek().is(TokenKind::Less) ? findClosingBracket() : nullptr)
    moveTo(end + 1);
  dosk::ParseResult result = readTypeSuffix(suffix);
  moveTo(begin);
  return result;
}

Attribute TextReader::readDialectAttribute(Type expected) {
  dosk::StringRef full = peek().getName();
  if (!full.contains('.')) {
    const Alias<Attribute> *alias = names->attributes.find(full);
    if (!alias) {
      emitError("undefined attribute alias '#") << full << "'";
      return Attribute();
    }
    return useAlias(*alias);
  }

  SourcePosition outerName = std::exchange(nameLocation, getPosition());
  Dialect *dialect = readDialectPrefix();
  Attribute attribute = dialect ? readDialectAttributeWithType(*dialect, expected) : Attribute();
  nameLocation = outerName;
  return attribute;
}

// For `#test.num<5> : i32`, the reader stands at `num`. It consumes this word, skips `<5>`, reads
// `: i32` and moves back to `num`. A position in `knownSuffixes` needs no search, because its type
// was found by an earlier reading of the body.
dosk::ParseResult TextReader::findTypeBehindBody(TypeSuffix &suffix) {
  const char *body = peek().begin;
  if (auto known = knownSuffixes.find(body); known != knownSuffixes.end()) {
    suffix = known->second;
    return dosk::success();
  }
  consume();
  dosk::ParseResult result = findTypeSuffix(suffix);
  moveTo(body);
  return result;
}

Attribute TextReader::readDialectAttributeWithType(Dialect &dialect, Type expected) {
  // The type `none` means that the caller reads the colon itself.
  if (isa<NoneType>(expected))
    return readDialectAttributeBody(dialect, expected);

  const char *body = peek().begin;
  TypeSuffix suffix;
  if (findTypeBehindBody(suffix))
    return Attribute();
  Attribute attribute = readDialectAttributeBody(dialect, suffix.type ? suffix.type : expected);
  // The colon belongs to the attribute only if the attribute has a type.
  if (!attribute || !isa<TypedAttr>(attribute))
    return attribute;
  if (suffix.type) {
    skipTypeSuffix(suffix);
    return attribute;
  }

  // The end of a longer body is only known now. If a type follows it, reads the body again with this type.
  if (readTypeSuffix(suffix))
    return Attribute();
  if (!suffix.type)
    return attribute;
  // This ends the recursion: the second call finds the type in `knownSuffixes`, and so returns
  // before it gets here again.
  knownSuffixes.emplace(body, suffix);
  moveTo(body);
  return readDialectAttributeWithType(dialect, expected);
}

Attribute TextReader::readDialectAttributeBody(Dialect &dialect, Type type) {
  ErrorCounter errors;
  DialectAsmParser parser(*this);
  Attribute attribute = dialect.parseAttribute(parser, type);
  // Uses the position of the name, since the parser may have stopped far behind it.
  if (!attribute && errors.getCount() == 0)
    emitError(nameLocation, "invalid attribute");
  return attribute;
}

// Resources.

dosk::FailureOr<AsmDialectResourceHandle> TextReader::getResourceHandle(Dialect *dialect, dosk::StringRef key,
                                                                        SourcePosition position) {
  // The first use of a key declares the resource, and later uses get the same handle. The lookup
  // needs the key from the file, because the dialect may have stored the resource under another
  // one.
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
