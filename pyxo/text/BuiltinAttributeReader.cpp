/*
 * Turns text into builtin attributes, dictionaries, affine maps and dense arrays.
 * `readBuiltinAttribute` chooses a reader by the kind of the next token, and words such as `dense`
 * go through the table `attributeWords`. The readers of numbers and strings take the literal first
 * and then let `readLiteralType` choose between a type written after it and the type that the
 * caller expects. The readers share one position in the text, the one in `TextReader`, which the
 * `AsmParser` objects made from it move too, so the order of calls is the grammar. A null
 * attribute or a failed result means that the text was refused.
 */
#include <charconv>

#include "dosk/APFloat.h"
#include "pyxo/ir/AffineMap.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/BuiltinLocations.h"
#include "pyxo/ir/BuiltinTypes.h"
#include "pyxo/ir/NamedAttrList.h"
#include "pyxo/text/BuiltinReader.h"
#include "pyxo/text/DenseElementsReader.h"

namespace pyxo {

using dosk::failure;
using dosk::ParseResult;
using dosk::SmallVector;
using dosk::StringRef;
using dosk::success;

namespace detail {

namespace {

// Literals. `AsmParser::parseAttribute` describes how the expected type is used.

/// Finds the type of the literal that was just read: the type written after it, else `expected` if the
/// literal can have it, else null. Reports a written type that it can't have, but leaves a function type
/// unread.
ParseResult readLiteralType(TextReader &reader, Type expected, dosk::function_ref<bool(Type)> canHave,
                            Type &type) {
  // A `NoneType` as the expected type means that no type may be read here: `type` stays null, and
  // a colon after the literal is left to the caller. Any other expected type that the literal
  // can't have is dropped without an error, because a fitting type can still be written after the
  // literal.
  bool isTaken = expected && !isa<NoneType>(expected) && canHave(expected);
  type = isTaken ? expected : Type();
  if (isa<NoneType>(expected))
    return success();
  // If a type follows, the next token is its colon. The position is kept because two of the cases
  // below go back to it after the type has been read.
  const char *colon = reader.peek().begin;
  TextReader::TypeSuffix suffix;
  if (reader.readTypeSuffix(suffix))
    return failure();
  if (!suffix.type)
    return success();
  // A written type wins over the expected one, even if the literal could have both.
  if (canHave(suffix.type)) {
    type = suffix.type;
    return success();
  }
  // In `5 : (i32) -> i32`, the function type is not the type of the number. Going back to the
  // colon lets the caller read it, and `type` keeps the value from the start: the expected type or
  // null.
  if (isa<FunctionType>(suffix.type)) {
    reader.moveTo(colon);
    return success();
  }
  // Goes back to just after the colon, so that the error is reported at the written type and not
  // behind it.
  reader.moveTo(colon + 1);
  InFlightDiagnostic error = reader.emitError("a literal of this kind can't have type ") << suffix.type;
  // All literals except decimal integers can have a float type.
  if (isa<FloatType>(suffix.type))
    error << ": a float has a point, as in 5.0";
  return error;
}

/// Reads the literal at `begin` again as a float, now that its type is known.
Attribute readFloatOfType(TextReader &reader, const char *begin, FloatType type) {
  // This end is behind the type, if one was written after the literal. It has to be taken before
  // the reader goes back to `begin`, and it is where reading goes on afterwards. Without the
  // second `moveTo`, the type would be read twice.
  const char *end = reader.getPreviousEnd();
  reader.moveTo(begin);
  // The 0.0 is only a start value. The literal is read in the semantics of its final type, which
  // is why the type must be known first.
  dosk::APFloat value(0.0);
  if (readFloatLiteral(reader, type.getFloatSemantics(), value))
    return Attribute();
  reader.moveTo(end);
  return FloatAttr::get(type, value);
}

// Skips the literal, finds its type and then reads the digits with `readFloatOfType`. `1.5`
// becomes an f32 if the caller expects f32. It becomes an f64 if nothing is expected, or if the
// expected type is no float type, such as i32.
Attribute readFloat(TextReader &reader, Type expected) {
  const char *begin = reader.peek().begin;
  reader.consume();
  Type type;
  if (readLiteralType(
          reader, expected, [](Type read) { return isa<FloatType>(read); }, type))
    return Attribute();
  return readFloatOfType(reader, begin,
                         cast<FloatType>(type ? type : Type(Float64Type::get(reader.getContext()))));
}

// Reads an integer, or a float given by its bits in hexadecimal. `5` takes an expected integer or
// index type and is an i64 otherwise, while `5 : f32` is an error.
Attribute readInteger(TextReader &reader, Type expected) {
  SourcePosition start = reader.getPosition();
  const char *begin = reader.peek().begin;
  // The sign and the magnitude are kept apart, because the width and the signedness are known only
  // after the type has been read.
  IntegerLiteral literal = readIntegerLiteral(reader);
  // A hexadecimal literal can also be the bits of a float.
  bool mayBeFloat = literal.isHexadecimal;
  auto canHave = [mayBeFloat](Type type) {
    return type.isIntOrIndex() || (mayBeFloat && isa<FloatType>(type));
  };
  Type type;
  if (readLiteralType(reader, expected, canHave, type))
    return Attribute();
  if (FloatType floatType = dyn_cast<FloatType>(type))
    return readFloatOfType(reader, begin, floatType);
  if (!type)
    type = IntegerType::get(reader.getContext(), 64);
  // The usual case: a number that fits, whether the type is signed or not.
  unsigned width = type.isIndex() ? 64 : type.getIntOrFloatBitWidth();
  // The shift tests that the top bit of the type and all bits above it are clear. For i8, 127 >> 7
  // is 0 and is taken here, but 128 >> 7 is 1 and goes to `getIntegerOfType`. The test of `width -
  // 1` must come before the shift: it keeps out widths above 64, and also width 0, where the
  // unsigned subtraction wraps around. Shifting by 64 or more would be undefined.
  if (!literal.isTooLarge && !literal.isNegative && width - 1 < 64 && literal.magnitude >> (width - 1) == 0)
    return IntegerAttr::get(type, static_cast<int64_t>(literal.magnitude));
  dosk::APInt value;
  return getIntegerOfType(reader, start, literal, type, value) ? Attribute() : IntegerAttr::get(type, value);
}

// A string can have any type. Without one, or with `: none` written after it, the attribute is
// made from the text alone.
Attribute readString(TextReader &reader, Type expected) {
  std::string text;
  Type type;
  if (readStringLiteral(reader, text) || readLiteralType(
                                             reader, expected, [](Type) { return true; }, type))
    return Attribute();
  return type && !isa<NoneType>(type) ? StringAttr::get(text, type)
                                      : StringAttr::get(reader.getContext(), text);
}

// Arrays, dictionaries and symbol references.

Attribute readArray(TextReader &reader) {
  // Each element is read into a new null slot at the end of the list. The reference to the slot
  // stays valid, because the list grows again only for the next element, and a nested array fills
  // a list of its own.
  AsmParser parser(reader);
  SmallVector<Attribute> elements;
  if (parser.parseCommaSeparatedList(ListDelimiter::Square,
                                     [&] { return readWholeAttribute(reader, elements.emplace_back()); }))
    return Attribute();
  return ArrayAttr::get(reader.getContext(), elements);
}

// Reads `@a` or a nested reference such as `@a::@b`. Its parts after the first are kept in order
// in `nested`.
Attribute readSymbolReference(TextReader &reader) {
  StringAttr root = readSymbolName(reader);
  SmallVector<FlatSymbolRefAttr, 2> nested;
  while (root && reader.isNext(TokenKind::Colon)) {
    // The lexer has no token for `::`, so two colons and a symbol must follow, and the second
    // colon must begin where the first one ends. Nothing is consumed before all this is checked.
    // In `@a : i32`, the colon is therefore still there for the caller.
    Lexer rest = reader.lookAhead();
    Token second = rest.next();
    if (!second.is(TokenKind::Colon) || second.begin != reader.peek().getEnd() ||
        !rest.next().is(TokenKind::Symbol))
      break;
    reader.consume();
    reader.consume();
    StringAttr name = readSymbolName(reader);
    if (!name)
      return Attribute();
    nested.push_back(FlatSymbolRefAttr::get(name));
  }
  return root ? Attribute(SymbolRefAttr::get(root, nested)) : Attribute();
}

Attribute readTypeAttribute(TextReader &reader) {
  Type type = reader.readType();
  return type ? Attribute(TypeAttr::get(type)) : Attribute();
}

// Attributes that begin with a keyword.

Attribute readDense(TextReader &reader, AsmParser &parser, Type expected) {
  // Without a "<", `parseLess` is called just for the error that it reports.
  if (!reader.isNext(TokenKind::Less)) {
    (void)parser.parseLess();
    return Attribute();
  }
  // In `dense<[1, 2]> : tensor<2xi32>`, the type comes last, but the elements can't be read
  // without it. So `findTypeSuffix` looks for it while the "<" is still the next token, and
  // `skipTypeSuffix` passes over it once the ">" has been read. If no type is found, the expected
  // type is used.
  TextReader::TypeSuffix suffix;
  if (!isa<NoneType>(expected) && reader.findTypeSuffix(suffix))
    return Attribute();
  reader.consume();
  Attribute elements = readDenseElements(reader, suffix.type ? suffix.type : expected);
  if (!elements || parser.parseGreater())
    return Attribute();
  reader.skipTypeSuffix(suffix);
  return elements;
}

// The keywords of the elements, each with the function that reads the list in square brackets.
// They must agree with the keywords that `printDenseArray` writes. The error message in
// `readDenseArray` repeats them, and each class needs its instantiation of `parse` at the end of
// the code.
constexpr std::pair<StringRef, Attribute (*)(AsmParser &, Type)> denseArrays[] = {
    {"i1", DenseBoolArrayAttr::parse}, {"i8", DenseI8ArrayAttr::parse},   {"i16", DenseI16ArrayAttr::parse},
    {"i32", DenseI32ArrayAttr::parse}, {"i64", DenseI64ArrayAttr::parse}, {"f32", DenseF32ArrayAttr::parse},
    {"f64", DenseF64ArrayAttr::parse},
};

/// Reads text such as `dense_array<i32, [1, 2]>`.
Attribute readDenseArray(TextReader &, AsmParser &parser, Type) {
  if (parser.parseLess())
    return Attribute();
  StringRef element;
  // The word is looked up only after the comma has been read, so an error about the word needs its
  // position from before.
  SourcePosition start = parser.getCurrentLocation();
  if (parser.parseKeyword(&element) || parser.parseComma())
    return Attribute();
  for (auto [name, parse] : denseArrays)
    if (name == element) {
      Attribute array = parse(parser, Type());
      return array && succeeded(parser.parseGreater()) ? array : Attribute();
    }
  parser.emitError(start, "expected one of i1, i8, i16, i32, i64, f32 and f64");
  return Attribute();
}

Attribute readAffineMapAttribute(TextReader &reader, AsmParser &parser, Type) {
  if (parser.parseLess())
    return Attribute();
  AffineMap map = readAffineMap(reader);
  return map && succeeded(parser.parseGreater()) ? Attribute(AffineMapAttr::get(map)) : Attribute();
}

Attribute readUnit(TextReader &reader, AsmParser &, Type) { return UnitAttr::get(reader.getContext()); }
// The value is a template parameter, so that `true` and `false` each have a plain function for the
// table.
template <bool value>
Attribute readBoolean(TextReader &reader, AsmParser &, Type) {
  return BoolAttr::get(reader.getContext(), value);
}

// Locations.

ParseResult readLocation(AsmParser &parser, LocationAttr &location) {
  // Reads any attribute and checks afterwards that it is a location. By then the reader has moved
  // on, so the error uses the position saved here.
  SourcePosition start = parser.getCurrentLocation();
  Attribute attribute;
  if (parser.parseAttribute(attribute))
    return failure();
  location = dyn_cast<LocationAttr>(attribute);
  return location ? success() : parser.emitError(start, "expected a location");
}

Attribute readUnknownLocation(TextReader &reader, AsmParser &, Type) {
  return UnknownLoc::get(reader.getContext());
}

Attribute readNameLocation(TextReader &reader, AsmParser &parser, Type) {
  std::string name;
  LocationAttr child;
  // The comma decides whether a child must follow: `name_loc<"a">` leaves `child` null, but after
  // `name_loc<"a",` a location is required. A parse function that fails counts as true, so `||`
  // stops at the first error.
  if (parser.parseLess() || parser.parseString(name) ||
      (succeeded(parser.parseOptionalComma()) && readLocation(parser, child)) || parser.parseGreater())
    return Attribute();
  StringAttr nameAttribute = StringAttr::get(reader.getContext(), name);
  return child ? NameLoc::get(nameAttribute, child) : NameLoc::get(nameAttribute);
}

Attribute readFusedLocation(TextReader &reader, AsmParser &parser, Type) {
  SmallVector<LocationAttr, 4> locations;
  // Stays null if no comma follows the list of locations. Unlike the elements of the list, the
  // metadata can be any attribute.
  Attribute metadata;
  if (parser.parseLess() ||
      parser.parseCommaSeparatedList(ListDelimiter::Square,
                                     [&] { return readLocation(parser, locations.emplace_back()); }) ||
      (succeeded(parser.parseOptionalComma()) && parser.parseAttribute(metadata)) || parser.parseGreater())
    return Attribute();
  return FusedLoc::getList(reader.getContext(), locations, metadata);
}

Attribute readSourceLocation(TextReader &reader, AsmParser &parser, Type) {
  // The fields come in the order that `printLocation` writes them, as in `source_loc<"a.txt", 3,
  // 7>`. All three are required.
  std::string file;
  unsigned line = 0;
  unsigned column = 0;
  if (parser.parseLess() || parser.parseString(file) || parser.parseComma() || parser.parseInteger(line) ||
      parser.parseComma() || parser.parseInteger(column) || parser.parseGreater())
    return Attribute();
  return FileLineColLoc::get(reader.getContext(), file, line, column);
}

// Connects a word with the function that reads the rest of the attribute. `readBuiltinAttribute`
// consumes the word before the call, so `read` begins with the token after it.
struct AttributeWord {
  StringRef word;
  Attribute (*read)(TextReader &reader, AsmParser &parser, Type expected);
  bool isLocation = false;
};

// A new word needs only an entry here to be read and to be known to `isBuiltinAttributeWord`. An
// entry for a location must also set `isLocation`, or `isLocationWord` denies it.
constexpr AttributeWord attributeWords[] = {
    {"true", readBoolean<true>},
    {"false", readBoolean<false>},
    {"unit", readUnit},
    {"dense", readDense},
    {"dense_array", readDenseArray},
    {"affine_map", readAffineMapAttribute},
    {"unknown_loc", readUnknownLocation, /*isLocation=*/true},
    {"name_loc", readNameLocation, /*isLocation=*/true},
    {"fused_loc", readFusedLocation, /*isLocation=*/true},
    {"source_loc", readSourceLocation, /*isLocation=*/true},
};

const AttributeWord *findAttributeWord(StringRef keyword) {
  for (const AttributeWord &entry : attributeWords)
    if (entry.word == keyword)
      return &entry;
  return nullptr;
}

}  // namespace

bool isBuiltinAttributeWord(StringRef keyword) { return findAttributeWord(keyword) != nullptr; }
bool isLocationWord(StringRef keyword) {
  const AttributeWord *entry = findAttributeWord(keyword);
  return entry && entry->isLocation;
}

// Reads `name = value`, or a name alone, which stands for a unit attribute. Names that are no
// keywords are written in quotes. Duplicates are accepted here, and `readEntries` finds them.
static ParseResult readEntry(TextReader &reader, AsmParser &parser, NamedAttrList &entries) {
  StringAttr name;
  if (reader.isNext(TokenKind::Keyword)) {
    // The text belongs to the next token, so it must be taken before `consume`.
    name = StringAttr::get(reader.getContext(), reader.peek().getText());
    reader.consume();
  } else {
    std::string text;
    if (parser.parseKeywordOrString(text))
      return failure();
    name = StringAttr::get(reader.getContext(), text);
  }
  // `{a : 5}` is refused here. Otherwise `a` would become a unit attribute, and the error at the
  // colon would not mention the missing "=".
  if (reader.isNext(TokenKind::Colon))
    return reader.reportMissing(TokenKind::Equal, "',', '}' or ");
  Attribute value;
  if (!reader.consumeIf(TokenKind::Equal))
    value = UnitAttr::get(reader.getContext());
  else if (readWholeAttribute(reader, value))
    return failure();
  entries.append(name, value);
  return success();
}

static DictionaryAttr readEntries(TextReader &reader) {
  AsmParser parser(reader);
  NamedAttrList entries;
  // Holds the position of each entry at the same index as in `entries`. It is needed only to
  // report a duplicate.
  SmallVector<SourcePosition, 4> positions;
  if (parser.parseCommaSeparatedList(ListDelimiter::Braces, [&] {
        positions.push_back(reader.getPosition());
        return readEntry(reader, parser, entries);
      }))
    return DictionaryAttr();

  std::optional<NamedAttribute> duplicate = entries.findDuplicate();
  if (!duplicate)
    return entries.getDictionary(reader.getContext());
  // Searches from the end, so that the error points at the last entry with this name. For `{a, a,
  // b}`, `last` starts at 2, where the name is `b`, and stops at 1. The loop ends because the
  // duplicate is itself one of the entries. It needs `entries` to be in the order of reading
  // still, as `positions` is.
  size_t last = entries.size() - 1;
  while (entries.begin()[last].getName() != duplicate->getName())
    --last;
  reader.emitError(positions[last], "attribute '") << duplicate->getName() << "' is given twice";
  return DictionaryAttr();
}

static DictionaryAttr readDictionaryAttribute(TextReader &reader) {
  // Few dictionaries contain another one, so the text up to the first "}" is usually all of it. `readOnce`
  // recognizes known dictionaries by this text.
  return reader.readOnce<DictionaryAttr>('}', 256, [&] { return readEntries(reader); });
}

Attribute readBuiltinAttribute(TextReader &reader, Type expected) {
  switch (reader.peek().kind) {
  case TokenKind::Integer:
    return readInteger(reader, expected);
  case TokenKind::Float:
    return readFloat(reader, expected);
  case TokenKind::String:
    return readString(reader, expected);
  case TokenKind::Symbol:
    return readSymbolReference(reader);
  case TokenKind::LeftSquare:
    return readArray(reader);
  // A type can stand for an attribute. A parenthesis can begin only a function type here, such as
  // `(i32) -> i32`.
  case TokenKind::TypeName:
  case TokenKind::LeftParenthesis:
    return readTypeAttribute(reader);
  case TokenKind::LeftBrace:
    return readDictionaryAttribute(reader);
  case TokenKind::Keyword: {
    // Words of attributes are tried before words of types. A word of an attribute is consumed
    // here, but a word of a type is not, since `readType` needs it.
    StringRef keyword = reader.peek().getText();
    if (const AttributeWord *entry = findAttributeWord(keyword)) {
      reader.consume();
      AsmParser parser(reader);
      return entry->read(reader, parser, expected);
    }
    if (isBuiltinTypeWord(keyword))
      return readTypeAttribute(reader);
    break;
  }
  // An unfinished string gets an error of its own instead of the general one below.
  case TokenKind::OpenString:
    (void)reader.reportMissing(TokenKind::String);
    return Attribute();
  default:
    break;
  }
  reader.emitExpected("an attribute");
  return Attribute();
}

// Reads an attribute where no type is expected from outside, such as an element of an array or the
// value of an entry. A type that belongs to a literal has already been read by then, so a colon
// that is left is an error, apart from the case below.
ParseResult readWholeAttribute(TextReader &reader, Attribute &attribute) {
  attribute = reader.readAttribute(Type());
  // In `{a = 1 : (i32) -> i32`, the type probably belongs to the operation, and the "}" before it is missing.
  // The caller reports this.
  if (!attribute || !reader.isNext(TokenKind::Colon) ||
      reader.lookAhead().next().is(TokenKind::LeftParenthesis))
    return success(static_cast<bool>(attribute));
  // Both results from here on are errors. If a type follows, it is the colon that is wrong, so its
  // position is saved before it is consumed. If none follows, the error is about the missing type.
  SourcePosition colon = reader.getPosition();
  reader.consume();
  return reader.beginsType() ? reader.emitError(colon, "no type can follow here")
                             : reader.emitExpected("a type");
}

// Adds the entries of a dictionary to those that `entries` already holds. After a failure,
// `entries` is unchanged. Only duplicates inside the dictionary are found here, not names that
// `entries` had before.
ParseResult readDictionary(TextReader &reader, NamedAttrList &entries) {
  TextReader::NestedLevel level(reader);
  DictionaryAttr dictionary = readDictionaryAttribute(reader);
  if (!dictionary)
    return failure();
  entries.append(dictionary.getValue());
  return success();
}

// Tells whether the "{" that comes next opens a region. The reader must still be at the brace,
// because `lookAhead` starts behind the next token. It works on a lexer of its own, so the reader
// doesn't move.
bool beginsRegion(const TextReader &reader) {
  Lexer rest = reader.lookAhead();
  Token first = rest.next();
  switch (first.kind) {
  case TokenKind::Value:
  case TokenKind::Block:
    return true;
  // An operation with its name in quotes has a parenthesis after the name. In a dictionary, no
  // parenthesis can follow the name.
  case TokenKind::String:
    return rest.next().is(TokenKind::LeftParenthesis);
  case TokenKind::Keyword: {
    Token second = rest.next();
    // After a name in a dictionary comes "=", "," or "}". Anything else means that the keyword
    // begins an operation.
    return !second.is(TokenKind::Equal) && !second.is(TokenKind::Comma) && !second.is(TokenKind::RightBrace);
  }
  default:
    return false;
  }
}

// Tells whether the "{" that comes next surely opens a dictionary, with the reader at the brace as
// for `beginsRegion`. For `{}` and `{a}`, both functions return false, so the caller has to
// decide.
bool beginsDictionary(const TextReader &reader) {
  Lexer rest = reader.lookAhead();
  Token first = rest.next();
  if (!first.is(TokenKind::Keyword) && !first.is(TokenKind::String))
    return false;
  Token second = rest.next();
  return second.is(TokenKind::Equal) || second.is(TokenKind::Comma);
}

// Affine maps.

namespace {

/// Reads sums of constants and inputs, where each input can have a factor.
class AffineMapReader {
public:
  explicit AffineMapReader(TextReader &reader) : reader(reader), parser(reader) {}

  // The inputs must be read first, because the results look up names by their counts. `(d0, d1,
  // s0) -> (d0 + 2 * s0, 5)` gives 2 dimensions, 1 symbol, 2 results and the terms {0, 0, 1}, {0,
  // 2, 2} and {1, constant, 5}, each with its result, input and factor.
  AffineMap read() {
    if (parser.parseCommaSeparatedList(ListDelimiter::Parentheses, [&] { return readInput(); }) ||
        parser.parseArrow() ||
        parser.parseCommaSeparatedList(ListDelimiter::Parentheses, [&] { return readResult(); }))
      return AffineMap();
    return AffineMap::get(reader.getContext(), dimensions, symbols, results, terms);
  }

private:
  /// Reads the next input: first the dimensions d0, d1 and so on, then the symbols s0, s1.
  ParseResult readInput() {
    // The names must be numbered without gaps, so the two counts are all that has to be stored.
    // After the first symbol, no dimension is accepted: `(d0, s0, d1)` fails at `d1` with 's1' as
    // the expected name.
    std::string dimension = "d" + std::to_string(dimensions);
    std::string symbol = "s" + std::to_string(symbols);
    if (symbols == 0 && succeeded(parser.parseOptionalKeyword(dimension))) {
      ++dimensions;
      return success();
    }
    if (succeeded(parser.parseOptionalKeyword(symbol))) {
      ++symbols;
      return success();
    }
    return reader.emitExpected(symbols == 0 ? "'" + dimension + "' or '" : "'") << symbol << "'";
  }

  ParseResult readResult() {
    do {
      if (readTerm())
        return failure();
    } while (succeeded(parser.parseOptionalPlus()));
    // Counted only after the terms, since each term stores the old value as the index of its
    // result.
    ++results;
    // At the end of the file, the text of the next token is empty.
    if (StringRef(",)>").contains(reader.peek().getText()))
      return success();
    // `d0 * 2` ends here: `d0` is a full term, and neither a plus nor the end of the result
    // follows.
    return reader.emitError("a result must be a sum of inputs, numbers and multiples such as '2 * d0'");
  }

  /// Reads `d0`, `2 * d0` or `2`.
  ParseResult readTerm() {
    // Starts as a constant with the factor 1. A lone `d0` changes only the input, `2` only the
    // factor, and `2 * d0` both.
    AffineTerm term = {results, AffineTerm::constant, 1};
    OptionalParseResult hasFactor = parser.parseOptionalInteger(term.factor);
    if (hasFactor.has_value() && *hasFactor)
      return failure();
    // Without a number, there must be an input. After a number, there is one only if a star
    // follows.
    if (!hasFactor.has_value() || succeeded(parser.parseOptionalStar())) {
      std::optional<unsigned> input = findInput(reader.peek().getText());
      if (!input)
        return reader.emitExpected("an input of the map");
      reader.consume();
      term.input = *input;
    }
    terms.push_back(term);
    return success();
  }

  std::optional<unsigned> findInput(StringRef name) const {
    bool isDimension = name.starts_with("d");
    // Stays 0 if there are no digits or the number is too large. The comparison below then refuses
    // the name, because `d` and `d99999999999` both differ from "d0".
    unsigned number = 0;
    // Writes the number again and compares it with the name. This refuses leading zeros and other characters.
    if (!name.empty())
      std::from_chars(name.data() + 1, name.data() + name.size(), number);
    // For `d01`, the number is 1, and "d1" differs from the name. A name with another first
    // letter, such as `x0`, is compared with "s0" and refused.
    if (number >= (isDimension ? dimensions : symbols) ||
        name != (isDimension ? "d" : "s") + std::to_string(number))
      return std::nullopt;
    // Symbols are numbered after the dimensions: with 2 dimensions, `s1` is input 3.
    return isDimension ? number : dimensions + number;
  }

  TextReader &reader;
  // Works on the same reader, so the methods can use both in turn.
  AsmParser parser;
  unsigned dimensions = 0;
  unsigned symbols = 0;
  unsigned results = 0;
  SmallVector<AffineTerm, 8> terms;
};

}  // namespace

AffineMap readAffineMap(TextReader &reader) { return AffineMapReader(reader).read(); }

// Dense arrays.

template <class T>
Attribute DenseArrayAttrImpl<T>::parse(AsmParser &parser, Type) {
  // Not std::vector: std::vector<bool> stores no array of bool.
  SmallVector<T, 16> values;
  ParseResult result = parser.parseCommaSeparatedList(ListDelimiter::Square, [&]() -> ParseResult {
    if constexpr (std::is_floating_point_v<T>) {
      // Made from a `T`, so that it has the semantics of float or double. The literal is read in
      // these semantics, and the conversion below then fits the type of the elements.
      dosk::APFloat value = dosk::APFloat(T());
      if (parser.parseFloat(value.getSemantics(), value))
        return failure();
      if constexpr (sizeof(T) == 4)
        values.push_back(value.convertToFloat());
      else
        values.push_back(value.convertToDouble());
      return success();
    } else {
      return parser.parseSignlessInteger(values.emplace_back());
    }
  });
  return result ? Attribute() : DenseArrayAttrImpl::get(parser.getContext(), values);
}

// `parse` is defined in this source file and not in a header, so each element type needs an
// instantiation here for other code to link with.
template Attribute DenseArrayAttrImpl<bool>::parse(AsmParser &, Type);
template Attribute DenseArrayAttrImpl<int8_t>::parse(AsmParser &, Type);
template Attribute DenseArrayAttrImpl<int16_t>::parse(AsmParser &, Type);
template Attribute DenseArrayAttrImpl<int32_t>::parse(AsmParser &, Type);
template Attribute DenseArrayAttrImpl<int64_t>::parse(AsmParser &, Type);
template Attribute DenseArrayAttrImpl<float>::parse(AsmParser &, Type);
template Attribute DenseArrayAttrImpl<double>::parse(AsmParser &, Type);

}  // namespace detail
}  // namespace pyxo
