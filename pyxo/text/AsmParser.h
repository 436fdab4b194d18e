#pragma once

#include <concepts>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "dosk/ArrayRef.h"
#include "dosk/Function.h"
#include "dosk/Result.h"
#include "dosk/SmallVector.h"
#include "dosk/StringRef.h"
#include "pyxo/ir/Attribute.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Diagnostics.h"
#include "pyxo/ir/DialectResources.h"
#include "pyxo/ir/Type.h"
#include "pyxo/text/SourcePosition.h"
#include "pyxo/text/Token.h"

namespace dosk {
class APFloat;
struct fltSemantics;
}  // namespace dosk

namespace pyxo {

class Builder;
class NamedAttrList;

namespace detail {

class TextReader;

template <class T>
constexpr bool isDenseArray = false;
template <class T>
constexpr bool isDenseArray<DenseArrayAttrImpl<T>> = true;

}  // namespace detail

/// The result of reading something optional: absent (nothing was read), success, or a failure that has been
/// reported.
class [[nodiscard]] OptionalParseResult {
public:
  OptionalParseResult() = default;
  OptionalParseResult(std::nullopt_t) {}
  OptionalParseResult(dosk::LogicalResult result) : result(result) {}
  OptionalParseResult(dosk::ParseResult result) : result(result) {}
  OptionalParseResult(const InFlightDiagnostic &) : result(dosk::failure()) {}

  bool has_value() const { return result.has_value(); }
  dosk::ParseResult operator*() const { return *result; }
  dosk::ParseResult value() const { return *result; }

private:
  std::optional<dosk::ParseResult> result;
};

/// The delimiters of a list whose elements are separated by commas.
enum class ListDelimiter {
  /// No delimiters. The list has at least one element.
  None,
  Square,
  /// Square brackets, or no list at all.
  OptionalSquare,
  Parentheses,
  Less,
  Braces,
};

/// Reads attributes, types and their parts. The parser refers to a reader, which holds the text and the
/// position.
///
/// If an element is missing, functions for required elements report an error, and functions for optional
/// elements read nothing. Functions for optional single tokens succeed only if the token was present. Text
/// that was read can't be read again.
class PYXO_EXPORT AsmParser {
public:
  explicit AsmParser(detail::TextReader &reader, bool isInOperation = false)
      : reader(reader), isInOperation(isInOperation) {}
  AsmParser(const AsmParser &) = delete;
  AsmParser &operator=(const AsmParser &) = delete;

  PYXOContext *getContext() const;
  Builder getBuilder() const;

  // Positions and messages.

  /// The start of the next token.
  SourcePosition getCurrentLocation() const;
  /// The start of the operation's name, or of the attribute or type.
  SourcePosition getNameLocation() const;
  Location getLocation(SourcePosition position) const;
  [[gnu::cold]] InFlightDiagnostic emitError(SourcePosition position, dosk::Twine text = {});

  /// Creates an attribute or type and verifies it. Errors are reported at `position`. Returns null after an
  /// error.
  template <class T, class... Args>
  T getChecked(SourcePosition position, Args &&...arguments) {
    return T::getChecked([&] { return emitError(position); }, std::forward<Args>(arguments)...);
  }
  template <class T, class... Args>
  T getChecked(Args &&...arguments) {
    return getChecked<T>(getNameLocation(), std::forward<Args>(arguments)...);
  }

  // Punctuation. For each token: `parseComma` reports an error if the comma is missing, `parseOptionalComma`
  // doesn't.

#define PYXO_PARSE(KIND)                                                          \
  dosk::ParseResult parse##KIND() { return parseToken(detail::TokenKind::KIND); } \
  dosk::ParseResult parseOptional##KIND() { return parseOptionalToken(detail::TokenKind::KIND); }
  PYXO_PARSE(Arrow)
  PYXO_PARSE(Colon)
  PYXO_PARSE(Comma)
  PYXO_PARSE(Equal)
  PYXO_PARSE(Less)
  PYXO_PARSE(Greater)
  PYXO_PARSE(LeftParenthesis)
  PYXO_PARSE(RightParenthesis)
  PYXO_PARSE(LeftSquare)
  PYXO_PARSE(RightSquare)
  PYXO_PARSE(LeftBrace)
  PYXO_PARSE(RightBrace)
  PYXO_PARSE(Question)
  PYXO_PARSE(Plus)
  PYXO_PARSE(Star)
  PYXO_PARSE(Slash)
  PYXO_PARSE(VerticalBar)
  PYXO_PARSE(Ellipsis)
#undef PYXO_PARSE

  /// Reads the "x" between two sizes. Other characters may follow it without a blank, as in `x3` or `xf32`.
  dosk::ParseResult parseDimensionSeparator();
  dosk::ParseResult parseOptionalDimensionSeparator();

  // Keywords. A keyword is always read as a whole: `a.b` doesn't begin with the keyword `a`.

  /// Reads the keyword `word`. If it is missing, appends `extra` to the error message.
  dosk::ParseResult parseKeyword(const dosk::StringRef &word, dosk::Twine extra = {});
  dosk::ParseResult parseOptionalKeyword(const dosk::StringRef &word);
  /// Reads any keyword.
  dosk::ParseResult parseKeyword(dosk::StringRef *keyword);
  dosk::ParseResult parseOptionalKeyword(dosk::StringRef *keyword);
  /// Deleted because a call without "&" is probably a mistake: it would check for the word that the variable
  /// contains, not read a word into the variable. If the check is intended, make the variable const.
  dosk::ParseResult parseKeyword(dosk::StringRef &) = delete;
  dosk::ParseResult parseOptionalKeyword(dosk::StringRef &) = delete;
  /// Only reads the keyword if it is one of the allowed words.
  dosk::ParseResult parseOptionalKeyword(dosk::StringRef *keyword,
                                         dosk::ArrayRef<dosk::StringRef> allowedWords);
  dosk::ParseResult parseKeywordOrString(std::string &text);
  dosk::ParseResult parseOptionalKeywordOrString(std::string &text);
  dosk::ParseResult parseOptionalKeywordOrString(std::string &text,
                                                 dosk::ArrayRef<dosk::StringRef> allowedWords);

  // Numbers, strings and bytes.

  /// Reads an integer. A number that doesn't fit `T` is an error. A `bool` is `true`, `false`, 1 or 0.
  template <std::integral T>
  dosk::ParseResult parseInteger(T &result) {
    OptionalParseResult read = parseOptionalInteger(result);
    if (read.has_value())
      return *read;
    reportMissingInteger();
    // Returns a constant, not the result of a call: this shows the compiler that callers don't use `result`
    // after an error.
    return dosk::failure();
  }
  /// Reads an integer of a signless type: for eight bits, 255 and -1 are the same.
  template <std::integral T>
  dosk::ParseResult parseSignlessInteger(T &result) {
    OptionalParseResult read = parseIntegerAs(result, /*isDecimal=*/false, /*isSignless=*/true);
    if (read.has_value())
      return *read;
    reportMissingInteger();
    return dosk::failure();
  }
  template <std::integral T>
  OptionalParseResult parseOptionalInteger(T &result) {
    return parseIntegerAs(result, /*isDecimal=*/false);
  }
  /// Reads a decimal integer: `0x2` is read as 0, and "x2" stays unread.
  template <std::integral T>
  OptionalParseResult parseOptionalDecimalInteger(T &result) {
    return parseIntegerAs(result, /*isDecimal=*/true);
  }
  dosk::ParseResult parseFloat(const dosk::fltSemantics &semantics, dosk::APFloat &result);
  dosk::ParseResult parseString(std::string &text);
  dosk::ParseResult parseOptionalString(std::string &text);
  /// Says that a string that comes next belongs to this operation. Otherwise, optional reads leave a string
  /// before "(" unread, because it could be the name of the next operation.
  void claimString();
  dosk::ParseResult parseBase64Bytes(std::vector<char> &bytes);

  // Types.

  dosk::ParseResult parseType(Type &result);
  OptionalParseResult parseOptionalType(Type &result);
  /// Reads a type of the class `T`. For any other type, reports an error at its start.
  template <class T>
  dosk::ParseResult parseType(T &result) {
    SourcePosition start = getCurrentLocation();
    Type type;
    if (parseType(type))
      return dosk::failure();
    result = dyn_cast<T>(type);
    return result ? dosk::success() : reportWrongType(start, type, getNameOfClass<T>());
  }
  /// Reads types separated by ",". There may be none.
  dosk::ParseResult parseTypeList(dosk::SmallVectorImpl<Type> &types);
  /// Reads ":" and at least one type.
  dosk::ParseResult parseColonTypeList(dosk::SmallVectorImpl<Type> &types);
  /// Reads "->", then one type, or any number of types in parentheses.
  dosk::ParseResult parseArrowTypeList(dosk::SmallVectorImpl<Type> &types);

  // Attributes. An attribute without a type in the text gets the expected `type`, if it can have it. If
  // `type` is `none`, a ":" after the attribute stays unread.

  dosk::ParseResult parseAttribute(Attribute &result, Type type = {});
  /// Reads an attribute of the class `T`. For any other attribute, reports an error at its start and sets the
  /// result to null.
  template <class T>
  dosk::ParseResult parseAttribute(T &result, Type type = {}) {
    SourcePosition start = getCurrentLocation();
    Attribute attribute;
    result = T();
    if (parseAttribute(attribute, type))
      return dosk::failure();
    result = dyn_cast<T>(attribute);
    return result ? dosk::success() : reportWrongAttribute(start);
  }
  OptionalParseResult parseOptionalAttribute(Attribute &result, Type type = {});
  /// Reads the attribute only if a string or symbol comes next, or an alias for one.
  OptionalParseResult parseOptionalAttribute(StringAttr &result, Type type = {});
  OptionalParseResult parseOptionalAttribute(SymbolRefAttr &result, Type type = {});
  template <class T>
  OptionalParseResult parseOptionalAttribute(T &result, Type type = {}) {
    SourcePosition start = getCurrentLocation();
    Attribute attribute;
    OptionalParseResult read = std::is_same_v<T, DictionaryAttr>
                                   ? parseOptionalAttribute(attribute, type)
                                   : parseOptionalAttributeWithoutBrace(attribute, type);
    if (!read.has_value() || failed(*read))
      return read;
    result = dyn_cast<T>(attribute);
    return result ? dosk::success() : reportWrongOptionalAttribute(start, attribute, getNameOfClass<T>());
  }
  /// Reads "@" and a name.
  dosk::ParseResult parseSymbolName(StringAttr &result);
  dosk::ParseResult parseOptionalSymbolName(StringAttr &result);

  /// Reads an attribute in its full form or as an alias. Otherwise, `parseBody` reads its short form, which
  /// has no prefix and may be empty.
  template <class T>
  dosk::ParseResult parseCustomAttributeWithFallback(
      T &result, Type type, dosk::function_ref<Attribute(AsmParser &, Type)> parseBody) {
    SourcePosition start = getCurrentLocation();
    Attribute attribute;
    result = T();
    if (parseAttributeWithFallback(attribute, type, parseBody, detail::isDenseArray<T>))
      return dosk::failure();
    result = dyn_cast<T>(attribute);
    return result ? dosk::success() : reportWrongAttribute(start);
  }
  template <class T>
  dosk::ParseResult parseCustomTypeWithFallback(T &result, dosk::function_ref<Type(AsmParser &)> parseBody) {
    SourcePosition start = getCurrentLocation();
    Type type;
    if (parseTypeWithFallback(type, parseBody))
      return dosk::failure();
    result = dyn_cast<T>(type);
    return result ? dosk::success() : reportWrongType(start, type, getNameOfClass<T>());
  }
  /// Uses the static function `parse` of the class for the short form. A class without this function has no
  /// short form.
  template <class T>
  dosk::ParseResult parseCustomAttributeWithFallback(T &result, Type type = {}) {
    if constexpr (requires(AsmParser & parser) { T::parse(parser, type); })
      return parseCustomAttributeWithFallback(
          result, type,
          [](AsmParser &parser, Type expected) -> Attribute { return T::parse(parser, expected); });
    else
      return parseAttribute(result, type);
  }
  template <class T>
  dosk::ParseResult parseCustomTypeWithFallback(T &result) {
    if constexpr (requires(AsmParser & parser) { T::parse(parser); })
      return parseCustomTypeWithFallback(result, [](AsmParser &parser) -> Type { return T::parse(parser); });
    else
      return parseType(result);
  }

  /// Reads a type in its short form, where no other form is allowed. Returns null after an error.
  Type parseBareType(dosk::function_ref<Type(AsmParser &)> parseBody);

  // Lists, dictionaries, locations and resources.

  dosk::ParseResult parseCommaSeparatedList(ListDelimiter delimiter,
                                            dosk::function_ref<dosk::ParseResult()> parseElement);
  dosk::ParseResult parseCommaSeparatedList(dosk::function_ref<dosk::ParseResult()> parseElement) {
    return parseCommaSeparatedList(ListDelimiter::None, parseElement);
  }
  /// Appends the entries of a dictionary, if there is one.
  dosk::ParseResult parseOptionalAttributeDictionary(NamedAttrList &attributes);
  /// Appends the entries of a dictionary, if the keyword `attributes` comes before it.
  dosk::ParseResult parseOptionalAttributeDictionaryWithKeyword(NamedAttrList &attributes);
  dosk::ParseResult parseOptionalLocationSpecifier(std::optional<Location> &result);

  /// Reads the key of a resource. When a key is read for the first time, its dialect declares the resource.
  template <class HandleT>
  dosk::FailureOr<HandleT> parseResourceHandle() {
    SourcePosition start = getCurrentLocation();
    dosk::FailureOr<AsmDialectResourceHandle> handle =
        parseResourceHandle(HandleT::Dialect::getDialectNamespace());
    if (failed(handle))
      return dosk::failure();
    if (HandleT::classof(*handle))
      return HandleT(*handle);
    return emitError(start, "provided resource handle differs from the expected resource type");
  }
  dosk::FailureOr<AsmDialectResourceHandle> parseResourceHandle(dosk::StringRef dialectName);

  /// For recursive types. Fails if the type is being read already. After success, call `endCyclicParse` at
  /// the end of the body.
  dosk::LogicalResult startCyclicParse(Type type);
  void endCyclicParse();

  /// If code completion was requested at this position, offers the words.
  void offerExpectedTokens(dosk::ArrayRef<dosk::StringRef> words);

protected:
  dosk::ParseResult parseToken(detail::TokenKind kind);
  dosk::ParseResult parseOptionalToken(detail::TokenKind kind);

  detail::TextReader &reader;
  /// Whether optional reads must not consume the beginning of the next operation.
  const bool isInOperation;
  /// The position of the last dictionary if its entries were not checked yet.
  std::optional<SourcePosition> uncheckedDictionary;

private:
  /// The position of the last call of `claimString`.
  const char *claimedString = nullptr;

  /// Whether a keyword or string comes next that doesn't begin the next operation.
  bool isKeywordNext() const;
  bool isStringNext() const;
  /// Returns negative numbers as two's complement.
  OptionalParseResult parseIntegerInRange(int64_t minimum, uint64_t maximum, bool isDecimal,
                                          uint64_t &result);
  OptionalParseResult parseBoolean(int64_t minimum, bool isDecimal, bool &result);
  void reportMissingInteger();
  template <class T>
  OptionalParseResult parseIntegerAs(T &result, bool isDecimal, bool isSignless = false) {
    if constexpr (std::is_same_v<T, bool>) {
      return parseBoolean(isSignless ? -1 : 0, isDecimal, result);
    } else {
      uint64_t value = 0;
      uint64_t maximum = std::numeric_limits<T>::max();
      if (isSignless)
        maximum = std::numeric_limits<std::make_unsigned_t<T>>::max();
      OptionalParseResult read =
          parseIntegerInRange(std::numeric_limits<T>::min(), maximum, isDecimal, value);
      if (read.has_value() && succeeded(*read))
        result = static_cast<T>(value);
      return read;
    }
  }

  /// The name of a class for messages. Empty if the class has no member `name`.
  template <class T>
  static dosk::StringRef getNameOfClass() {
    if constexpr (requires { dosk::StringRef(T::name); })
      return T::name;
    else
      return {};
  }

  dosk::ParseResult reportWrongType(SourcePosition start, Type type, dosk::StringRef expectedName);
  dosk::ParseResult reportWrongAttribute(SourcePosition start);
  dosk::ParseResult reportWrongOptionalAttribute(SourcePosition start, Attribute attribute,
                                                 dosk::StringRef expectedName);
  /// Reads an attribute of a class whose text never begins with "{".
  OptionalParseResult parseOptionalAttributeWithoutBrace(Attribute &result, Type type);
  dosk::ParseResult parseAttributeWithFallback(Attribute &result, Type type,
                                               dosk::function_ref<Attribute(AsmParser &, Type)> parseBody,
                                               bool isDenseArray);
  dosk::ParseResult parseTypeWithFallback(Type &result, dosk::function_ref<Type(AsmParser &)> parseBody);
};

/// The parser for the hooks by which a dialect reads its attributes and types.
class PYXO_EXPORT DialectAsmParser : public AsmParser {
public:
  explicit DialectAsmParser(detail::TextReader &reader) : AsmParser(reader) {}
};

/// Reads an optional keyword and calls the function of its case:
///
///   return KeywordSwitch<Type>(parser)
///       .Case("pair", [&] { return PairType::parse(parser); })
///       .Default([&](dosk::StringRef keyword) { return Type(); });
///
/// The first matching case is used. If there is no keyword, the result is value-initialised and no error is
/// reported.
template <class ResultT>
class KeywordSwitch {
public:
  explicit KeywordSwitch(AsmParser &parser)
      : parser(parser), hasKeyword(succeeded(parser.parseOptionalKeyword(&keyword))) {}

  template <class Then>
  KeywordSwitch &Case(dosk::StringRef word, Then &&then) {
    if (isDecided || !hasKeyword)
      return *this;
    // An empty keyword means a completion request.
    if (keyword.empty()) {
      offeredWords.push_back(word);
    } else if (keyword == word) {
      isDecided = true;
      result = call(then);
    }
    return *this;
  }
  template <class Otherwise>
  ResultT Default(Otherwise &&otherwise) {
    if (isDecided || !hasKeyword)
      return std::move(result);
    if (keyword.empty())
      parser.offerExpectedTokens(offeredWords);
    return call(otherwise);
  }

private:
  template <class Function>
  ResultT call(Function &function) {
    if constexpr (std::is_invocable_v<Function &, dosk::StringRef>)
      return function(keyword);
    else
      return function();
  }

  AsmParser &parser;
  dosk::StringRef keyword;
  bool hasKeyword;
  bool isDecided = false;
  ResultT result = ResultT();
  dosk::SmallVector<dosk::StringRef, 0> offeredWords;
};

}  // namespace pyxo
