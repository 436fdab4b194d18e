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

/// What became of a read that may find nothing: absent, and nothing was consumed; or success; or a failure
/// that has been reported.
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

/// What stands around a list whose elements are separated by commas.
enum class ListDelimiter {
  /// Nothing; at least one element.
  None,
  Square,
  /// Square brackets, or no list at all.
  OptionalSquare,
  Parentheses,
  Less,
  Braces,
};

/// Reads attributes, types and the pieces they are made of. It only refers to the reader that holds the text
/// and its place in it.
///
/// Required reads report what is missing. Optional ones consume nothing when it is absent; for single tokens
/// success means that the token was there. "Here" in a message is the next token. Nothing that was read is
/// ever undone.
class PYXO_EXPORT AsmParser {
public:
  explicit AsmParser(detail::TextReader &reader, bool isInOperation = false)
      : reader(reader), isInOperation(isInOperation) {}
  AsmParser(const AsmParser &) = delete;
  AsmParser &operator=(const AsmParser &) = delete;

  PYXOContext *getContext() const;
  Builder getBuilder() const;

  // Places and messages.

  /// Where the next token begins.
  SourcePosition getCurrentLocation() const;
  /// Where the name of the operation stands, or where the attribute or type begins.
  SourcePosition getNameLocation() const;
  Location getLocation(SourcePosition position) const;
  [[gnu::cold]] InFlightDiagnostic emitError(SourcePosition position, dosk::Twine text = {});

  /// Builds a verified attribute or type; what its verifier says stands at the position. Null after an error.
  template <class T, class... Args>
  T getChecked(SourcePosition position, Args &&...arguments) {
    return T::getChecked([&] { return emitError(position); }, std::forward<Args>(arguments)...);
  }
  template <class T, class... Args>
  T getChecked(Args &&...arguments) {
    return getChecked<T>(getNameLocation(), std::forward<Args>(arguments)...);
  }

  // Punctuation: `parseComma`, which reports a comma that is missing, `parseOptionalComma`, and so on.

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

  /// The "x" between two sizes, also when it is glued to what follows, as in `x3` or `xf32`.
  dosk::ParseResult parseDimensionSeparator();
  dosk::ParseResult parseOptionalDimensionSeparator();

  // Words. A keyword is read whole: `a.b` is not `a`.

  /// That word; `extra` is added to the message when it is missing.
  dosk::ParseResult parseKeyword(const dosk::StringRef &word, dosk::Twine extra = {});
  dosk::ParseResult parseOptionalKeyword(const dosk::StringRef &word);
  /// Any keyword.
  dosk::ParseResult parseKeyword(dosk::StringRef *keyword);
  dosk::ParseResult parseOptionalKeyword(dosk::StringRef *keyword);
  /// Whoever wants to read into a variable passes its address. One that holds the expected word is const.
  dosk::ParseResult parseKeyword(dosk::StringRef &) = delete;
  dosk::ParseResult parseOptionalKeyword(dosk::StringRef &) = delete;
  /// A keyword that is none of the allowed words stays where it is.
  dosk::ParseResult parseOptionalKeyword(dosk::StringRef *keyword,
                                         dosk::ArrayRef<dosk::StringRef> allowedWords);
  dosk::ParseResult parseKeywordOrString(std::string &text);
  dosk::ParseResult parseOptionalKeywordOrString(std::string &text);
  dosk::ParseResult parseOptionalKeywordOrString(std::string &text,
                                                 dosk::ArrayRef<dosk::StringRef> allowedWords);

  // Numbers, strings and bytes.

  /// A number that does not fit is an error. For `bool`: `true`, `false`, 1 or 0.
  template <std::integral T>
  dosk::ParseResult parseInteger(T &result) {
    OptionalParseResult read = parseOptionalInteger(result);
    if (read.has_value())
      return *read;
    reportMissingInteger();
    // The compiler sees that nothing uses the result then.
    return dosk::failure();
  }
  /// The same for an element of an integer type without sign: in eight bits, 255 and -1 are one number.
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
  /// Reads no further than the decimal digits: `1x2` is 1, "x" and 2.
  template <std::integral T>
  OptionalParseResult parseOptionalDecimalInteger(T &result) {
    return parseIntegerAs(result, /*isDecimal=*/true);
  }
  dosk::ParseResult parseFloat(const dosk::fltSemantics &semantics, dosk::APFloat &result);
  dosk::ParseResult parseString(std::string &text);
  dosk::ParseResult parseOptionalString(std::string &text);
  dosk::ParseResult parseBase64Bytes(std::vector<char> &bytes);

  // Types.

  dosk::ParseResult parseType(Type &result);
  OptionalParseResult parseOptionalType(Type &result);
  /// A type of the class `T`; any other is an error where it begins.
  template <class T>
  dosk::ParseResult parseType(T &result) {
    SourcePosition start = getCurrentLocation();
    Type type;
    if (parseType(type))
      return dosk::failure();
    result = dyn_cast<T>(type);
    return result ? dosk::success() : reportWrongType(start, type, getNameOfClass<T>());
  }
  /// Zero or more types joined by ",".
  dosk::ParseResult parseTypeList(dosk::SmallVectorImpl<Type> &types);
  /// ":" and at least one type.
  dosk::ParseResult parseColonTypeList(dosk::SmallVectorImpl<Type> &types);
  /// "->", then one type or any number in parentheses.
  dosk::ParseResult parseArrowTypeList(dosk::SmallVectorImpl<Type> &types);

  // Attributes. `type` is the type expected of the attribute: literals take it, and the type none keeps ":"
  // unread.

  dosk::ParseResult parseAttribute(Attribute &result, Type type = {});
  /// An attribute of the class `T`; any other is an error where it begins, and the result is null.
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
  /// Absent unless a string or a symbol follows.
  OptionalParseResult parseOptionalAttribute(StringAttr &result, Type type = {});
  OptionalParseResult parseOptionalAttribute(SymbolRefAttr &result, Type type = {});
  template <class T>
  OptionalParseResult parseOptionalAttribute(T &result, Type type = {}) {
    SourcePosition start = getCurrentLocation();
    Attribute attribute;
    OptionalParseResult read = parseOptionalAttributeOfClass(attribute, type);
    if (!read.has_value() || failed(*read))
      return read;
    result = dyn_cast<T>(attribute);
    return result ? dosk::success() : reportWrongOptionalAttribute(start, attribute, getNameOfClass<T>());
  }
  /// "@" and a name.
  dosk::ParseResult parseSymbolName(StringAttr &result);
  dosk::ParseResult parseOptionalSymbolName(StringAttr &result);

  /// The full form or an alias; else the bare body, which `parseBody` reads. The body may be empty.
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
  /// The same, with the static `parse` of the class; a class without one has no bare body.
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

  /// A type that stands without prefix, in a place where no other form may stand. Null after an error.
  Type parseBareType(dosk::function_ref<Type(AsmParser &)> parseBody);

  // Lists and what may follow an operation.

  dosk::ParseResult parseCommaSeparatedList(ListDelimiter delimiter,
                                            dosk::function_ref<dosk::ParseResult()> parseElement);
  dosk::ParseResult parseCommaSeparatedList(dosk::function_ref<dosk::ParseResult()> parseElement) {
    return parseCommaSeparatedList(ListDelimiter::None, parseElement);
  }
  /// Appends the entries of a dictionary, if one follows.
  dosk::ParseResult parseOptionalAttributeDictionary(NamedAttrList &attributes);
  /// The same after the keyword `attributes`.
  dosk::ParseResult parseOptionalAttributeDictionaryWithKeyword(NamedAttrList &attributes);
  dosk::ParseResult parseOptionalLocationSpecifier(std::optional<Location> &result);

  /// The key of a resource. The first time a key is met its dialect declares it.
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

  /// For types that contain themselves: fails when the type is being read already. Each success needs its
  /// `endCyclicParse`.
  dosk::LogicalResult startCyclicParse(Type type);
  void endCyclicParse();

  /// Tells whoever asked for the words possible at some place which ones these are. Does nothing anywhere
  /// else.
  void offerExpectedTokens(dosk::ArrayRef<dosk::StringRef> words);

protected:
  dosk::ParseResult parseToken(detail::TokenKind kind);
  dosk::ParseResult parseOptionalToken(detail::TokenKind kind);
  /// Whether a keyword comes next that can belong here.
  bool isOptionalKeyword() const;

  detail::TextReader &reader;
  /// Whether the next operation may follow, which optional reads must then leave alone.
  const bool isInOperation;
  /// Where the last dictionary began, until its entries are checked.
  std::optional<SourcePosition> uncheckedDictionary;

private:
  /// Negative results come as two's complement.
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

  /// The name that messages quote; views and base classes have none.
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
  OptionalParseResult parseOptionalAttributeOfClass(Attribute &result, Type type);
  dosk::ParseResult parseAttributeWithFallback(Attribute &result, Type type,
                                               dosk::function_ref<Attribute(AsmParser &, Type)> parseBody,
                                               bool isDenseArray);
  dosk::ParseResult parseTypeWithFallback(Type &result, dosk::function_ref<Type(AsmParser &)> parseBody);
};

/// What the hooks of a dialect read its attributes and types with.
class PYXO_EXPORT DialectAsmParser : public AsmParser {
public:
  explicit DialectAsmParser(detail::TextReader &reader) : AsmParser(reader) {}
};

/// Reads one optional keyword and acts on it:
///
///   return KeywordSwitch<Type>(parser)
///       .Case("pair", [&] { return PairType::parse(parser); })
///       .Default([&](dosk::StringRef keyword) { return Type(); });
///
/// The first case with the word decides. Without any keyword the result is value-initialised, and nothing is
/// said.
template <class ResultT>
class KeywordSwitch {
public:
  explicit KeywordSwitch(AsmParser &parser)
      : parser(parser), hasKeyword(succeeded(parser.parseOptionalKeyword(&keyword))) {}

  template <class Then>
  KeywordSwitch &Case(dosk::StringRef word, Then &&then) {
    if (isDecided || !hasKeyword)
      return *this;
    // Only a request for completion is answered by an empty keyword.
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
