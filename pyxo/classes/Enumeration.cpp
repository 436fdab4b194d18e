/*
 * Converts enumeration values between integers, keywords, printed text and integer attributes,
 * driven by a table of cases instead of code for each enumeration. Text is looked up by exact
 * keyword, and integers are matched against the values in the table. A nonzero separator in the
 * description marks a bit set, whose keywords are combined with a bitwise OR; other enumerations
 * hold one case at a time. The parsing functions take the position before they read, so that an
 * error points at the offending word. The optional variants report absence as an empty inner
 * optional and keep failure for real errors.
 */
#include "pyxo/classes/Enumeration.h"

#include "pyxo/ir/Builders.h"
#include "pyxo/text/Keyword.h"
#include "pyxo/text/StringLiteral.h"

namespace pyxo::detail {

using dosk::failure;
using dosk::StringRef;

// If two cases share a value, the first in the table supplies the keyword.
StringRef stringifyCase(const EnumerationDescription &enumeration, uint64_t value) {
  for (const EnumerationCase &entry : enumeration.cases)
    if (entry.value == value)
      return entry.keyword;
  return StringRef();
}

/// The separator between the keywords of a bit set in printed text.
static StringRef getSeparatorText(const EnumerationDescription &enumeration) {
  // The spaces are only for readers: `symbolize` splits at the bare separator and trims each
  // piece.
  return enumeration.separator == ',' ? ", " : " | ";
}

// With cases a=1, b=2, c=4 and the separator ',', the value 5 gives "a, c". A case with the value
// 0 is left out, since `value & 0` is 0, and bits that belong to no case add nothing to the text.
std::string stringifyBits(const EnumerationDescription &enumeration, uint64_t value) {
  dosk::SmallVector<StringRef> keywords;
  for (const EnumerationCase &entry : enumeration.cases)
    if (value & entry.value)
      keywords.push_back(entry.keyword);
  return dosk::join(keywords, getSeparatorText(enumeration));
}

static std::optional<uint64_t> findCase(const EnumerationDescription &enumeration, StringRef keyword) {
  for (const EnumerationCase &entry : enumeration.cases)
    if (entry.keyword == keyword)
      return entry.value;
  return std::nullopt;
}

// For a bit set with a=1, c=4 and the separator '|', the text "a | c" splits into "a " and " c",
// which are trimmed and combined to 5. One unknown piece makes the whole text invalid; a repeated
// one changes nothing.
std::optional<uint64_t> symbolize(const EnumerationDescription &enumeration, StringRef text) {
  if (!enumeration.isBitSet())
    return findCase(enumeration, text);
  uint64_t bits = 0;
  // The one-character view points into the description and has no terminating zero, so the length
  // must be given.
  for (StringRef piece : dosk::splitAtEach(text, StringRef(&enumeration.separator, 1))) {
    std::optional<uint64_t> bit = findCase(enumeration, piece.trim());
    if (!bit)
      return std::nullopt;
    bits |= *bit;
  }
  return bits;
}

// With a bit set of cases 1, 2 and 4, `allBits` ends as 7: 5 is accepted because it has no bits
// outside 7, and 8 is rejected. The value 0 passes for every bit set, even without a case for it.
// Other enumerations accept exact matches only.
std::optional<uint64_t> symbolize(const EnumerationDescription &enumeration, uint64_t value) {
  uint64_t allBits = 0;
  for (const EnumerationCase &entry : enumeration.cases) {
    allBits |= entry.value;
    if (entry.value == value)
      return value;
  }
  return enumeration.isBitSet() && (value & ~allBits) == 0 ? std::optional<uint64_t>(value) : std::nullopt;
}

void printEnumeration(const EnumerationDescription &enumeration, uint64_t value, dosk::raw_ostream &stream) {
  // Bit sets are printed without quotes, because `parseBits` reads bare keywords and no strings.
  if (enumeration.isBitSet()) {
    stream << stringifyBits(enumeration, value);
    return;
  }
  StringRef keyword = stringifyCase(enumeration, value);
  auto isQuoted = [](const EnumerationCase &entry) { return !isKeyword(entry.keyword); };
  // The keyword of a number that is no case is empty. Quotes it if other keywords of the enumeration are
  // quoted.
  if (isKeyword(keyword) || std::none_of(enumeration.cases.begin(), enumeration.cases.end(), isQuoted)) {
    stream << keyword;
    return;
  }
  stream << '"';
  writeEscaped(keyword, stream);
  stream << '"';
}

namespace {

dosk::LogicalResult reportNoCase(const EnumerationDescription &enumeration, AsmParser &parser,
                                 SourcePosition start, StringRef text) {
  InFlightDiagnostic error = parser.emitError(start, "expected one of [");
  const char *separator = "";
  for (const EnumerationCase &entry : enumeration.cases) {
    error << separator;
    if (!isKeyword(entry.keyword))
      error << "\"" << entry.keyword << "\"";
    error << entry.keyword;
    separator = ", ";
  }
  error << "] for " << enumeration.summary << ", got: " << text;
  return failure();
}

// Treats each separator but ',' as a vertical bar, as `getSeparatorText` does. A further kind of
// separator has to be added in both places.
dosk::ParseResult parseOptionalSeparator(const EnumerationDescription &enumeration, AsmParser &parser) {
  return enumeration.separator == ',' ? parser.parseOptionalComma() : parser.parseOptionalVerticalBar();
}

// Needs at least one keyword, and another one after each separator, so an empty set can't be
// written in this form.
dosk::FailureOr<uint64_t> parseBits(const EnumerationDescription &enumeration, AsmParser &parser) {
  uint64_t bits = 0;
  do {
    // Taken anew for each keyword, so that an error points at the wrong one and not at the start
    // of the list.
    SourcePosition start = parser.getCurrentLocation();
    StringRef keyword;
    if (parser.parseOptionalKeyword(&keyword))
      return parser.emitError(start) << "expected keyword for " << enumeration.summary;
    std::optional<uint64_t> bit = findCase(enumeration, keyword);
    if (!bit)
      return reportNoCase(enumeration, parser, start, keyword);
    bits |= *bit;
  } while (succeeded(parseOptionalSeparator(enumeration, parser)));
  return bits;
}

}  // namespace

dosk::FailureOr<uint64_t> parseEnumeration(const EnumerationDescription &enumeration, AsmParser &parser) {
  if (enumeration.isBitSet())
    return parseBits(enumeration, parser);
  SourcePosition start = parser.getCurrentLocation();
  std::string text;
  parser.claimString();
  if (parser.parseOptionalKeywordOrString(text))
    return parser.emitError(start) << "expected keyword for " << enumeration.summary;
  if (std::optional<uint64_t> value = findCase(enumeration, text))
    return *value;
  return reportNoCase(enumeration, parser, start, text);
}

// Keeps the order of the table. The result lets the optional parsers take only words that belong
// to the enumeration.
static dosk::SmallVector<StringRef> listKeywords(const EnumerationDescription &enumeration) {
  dosk::SmallVector<StringRef> keywords;
  for (const EnumerationCase &entry : enumeration.cases)
    keywords.push_back(entry.keyword);
  return keywords;
}

dosk::FailureOr<std::optional<uint64_t>> parseOptionalEnumeration(const EnumerationDescription &enumeration,
                                                                  AsmParser &parser) {
  if (enumeration.isBitSet())
    return parseOptionalKeywords(enumeration, parser);
  std::string text;
  // A word outside the list counts as absent and not as an error, so the caller can try something
  // else.
  if (parser.parseOptionalKeywordOrString(text, listKeywords(enumeration)))
    return std::optional<uint64_t>();
  return findCase(enumeration, text);
}

dosk::FailureOr<std::optional<uint64_t>> parseOptionalKeywords(const EnumerationDescription &enumeration,
                                                               AsmParser &parser) {
  dosk::SmallVector<StringRef> keywords = listKeywords(enumeration);
  StringRef keyword;
  if (parser.parseOptionalKeyword(&keyword, keywords))
    return std::optional<uint64_t>();
  // The dereference relies on the parser having accepted only words from `keywords`, all of which
  // come from the same table.
  uint64_t bits = *findCase(enumeration, keyword);
  // `parseOptionalCase` also calls this for enumerations that are no bit sets. For those, the test
  // keeps a following separator unread.
  while (enumeration.isBitSet() && succeeded(parseOptionalSeparator(enumeration, parser))) {
    SourcePosition start = parser.getCurrentLocation();
    // The separator has already been consumed, so a missing keyword is now an error and no longer
    // counts as absence.
    if (parser.parseOptionalKeyword(&keyword, keywords))
      return parser.emitError(start) << "expected keyword for " << enumeration.summary << " after '"
                                     << getSeparatorText(enumeration) << "'";
    bits |= *findCase(enumeration, keyword);
  }
  return std::optional<uint64_t>(bits);
}

dosk::ParseResult parseNamedCase(const EnumerationDescription &enumeration, AsmParser &parser,
                                 uint64_t &value) {
  SourcePosition start = parser.getCurrentLocation();
  std::string text;
  if (parser.parseKeywordOrString(text))
    return failure();
  if (std::optional<uint64_t> found = findCase(enumeration, text)) {
    // `value` is written only on success; after a failure it keeps what the caller had in it.
    value = *found;
    return dosk::success();
  }
  return parser.emitError(start) << "expected " << enumeration.name
                                 << " to be one of: " << dosk::join(listKeywords(enumeration), ", ");
}

Attribute convertFromEnumeration(const EnumerationDescription &enumeration, PYXOContext *context,
                                 uint64_t value) {
  Builder builder(context);
  // The cast keeps the bit pattern: a value with the top bit set becomes a negative number with
  // the same 64 bits.
  return builder.getIntegerAttr(builder.getIntegerType(enumeration.width), static_cast<int64_t>(value));
}

dosk::LogicalResult convertToEnumeration(const EnumerationDescription &enumeration, Attribute attribute,
                                         EmitErrorFn emitError, uint64_t &value) {
  if (IntegerAttr integer = dyn_cast<IntegerAttr>(attribute)) {
    value = static_cast<uint64_t>(integer.getNumber());
    return dosk::success();
  }
  return emitOptionalError(emitError, "expected IntegerAttr storage for ", enumeration.name);
}

}  // namespace pyxo::detail
