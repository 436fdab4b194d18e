/*
 * Reads and prints attributes and types with several parameters in angle brackets. The parsers
 * chain calls that convert to true on failure, so the first failure ends the chain, and they then
 * return a null attribute or type. The printers write text that the matching parser accepts, so a
 * change to one side must be made on the other.
 */
#include "test-dialect/behaviour/Compound.h"

#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"
#include "test-dialect/attributes/Compound.h"
#include "test-dialect/types/Compound.h"

using namespace pyxo;

namespace test {

/// Reads a list such as "[1, 2]". It may be empty, or end with a comma.
static dosk::ParseResult parseIntegers(AsmParser &parser, dosk::SmallVectorImpl<int> &integers) {
  if (parser.parseLeftSquare())
    return dosk::failure();
  do {
    int integer = 0;
    // Three outcomes: no value means that no integer starts here, a failure means a malformed one,
    // and success adds to the list. For "[1, 2,]" the third round finds no integer and leaves the
    // loop, and the closing bracket is read below. "[]" leaves it in the first round.
    OptionalParseResult read = parser.parseOptionalInteger(integer);
    if (!read.has_value())
      break;
    if (*read)
      return dosk::failure();
    integers.push_back(integer);
  } while (succeeded(parser.parseOptionalComma()));
  return parser.parseRightSquare();
}

/// Reads `<1, i32, [2, 3]>`, the body of both CompoundAAttr and CompoundAType.
template <class Compound>
static Compound parseCompound(AsmParser &parser) {
  int width = 0;
  Type type;
  dosk::SmallVector<int> integers;
  if (parser.parseLess() || parser.parseInteger(width) || parser.parseComma() || parser.parseType(type) ||
      parser.parseComma() || parseIntegers(parser, integers) || parser.parseGreater())
    return {};
  return Compound::get(parser.getContext(), width, type, integers);
}
template <class Compound>
static void printCompound(AsmPrinter &printer, Compound value) {
  // The square brackets are written here because parseIntegers requires them, even around an empty
  // list.
  printer << "<" << value.getWidthOfSomething() << ", " << value.getOneType() << ", ["
          << value.getArrayOfInts() << "]>";
}

Attribute CompoundAAttr::parse(AsmParser &parser, Type) { return parseCompound<CompoundAAttr>(parser); }
void CompoundAAttr::print(AsmPrinter &printer) const { printCompound(printer, *this); }
Type CompoundAType::parse(AsmParser &parser) { return parseCompound<CompoundAType>(parser); }
void CompoundAType::print(AsmPrinter &printer) const { printCompound(printer, *this); }

Attribute TestSubElementsAccessAttr::parse(AsmParser &parser, Type) {
  Attribute first, second, third;
  if (parser.parseLess() || parser.parseAttribute(first) || parser.parseComma() ||
      parser.parseAttribute(second) || parser.parseComma() || parser.parseAttribute(third) ||
      parser.parseGreater())
    return {};
  return get(parser.getContext(), first, second, third);
}

void TestSubElementsAccessAttr::print(AsmPrinter &printer) const {
  printer << "<" << getFirst() << ", " << getSecond() << ", " << getThird() << ">";
}

Attribute SlashAttr::parse(AsmParser &parser, Type) {
  int left = 0, right = 0;
  if (parser.parseLess() || parser.parseInteger(left) || parser.parseSlash() || parser.parseInteger(right) ||
      parser.parseGreater())
    return {};
  return get(parser.getContext(), left, right);
}

void SlashAttr::print(AsmPrinter &printer) const { printer << "<" << getLhs() << " / " << getRhs() << ">"; }

// Ignores case and accepts short words, but the printer writes only the long ones: "<U, 8>" is
// printed as "<unsigned, 8>". Returns nothing for other words, and the caller reports the error.
static std::optional<Signedness> symbolizeSignedness(dosk::StringRef word) {
  auto isOneOf = [&](dosk::StringRef shortWord, dosk::StringRef longWord) {
    return word.equals_insensitive(shortWord) || word.equals_insensitive(longWord);
  };
  if (isOneOf("u", "unsigned"))
    return Signedness::Unsigned;
  if (isOneOf("s", "signed"))
    return Signedness::Signed;
  if (isOneOf("n", "none"))
    return Signedness::Signless;
  return std::nullopt;
}

/// Reads text such as `<unsigned, 8>`.
Type TestIntegerType::parse(AsmParser &parser) {
  if (parser.parseLess())
    return {};
  // Taken before the word is read, so that the error points at the word and not behind it.
  SourcePosition start = parser.getCurrentLocation();
  dosk::StringRef word;
  if (parser.parseKeyword(&word))
    return {};
  std::optional<Signedness> signedness = symbolizeSignedness(word);
  if (!signedness) {
    parser.emitError(start) << "expected signed, unsigned, or none";
    return {};
  }
  int width = 0;
  if (parser.parseComma() || parser.parseInteger(width) || parser.parseGreater())
    return {};
  // The checked form runs verify and gives a null type if it fails. A width of -1 becomes
  // 4294967295 through the cast and is rejected there, since it is above 8.
  return parser.getChecked<TestIntegerType>(parser.getNameLocation(), parser.getContext(),
                                            static_cast<unsigned>(width), *signedness);
}

void TestIntegerType::print(AsmPrinter &printer) const {
  // Indexed by the value of Signedness, so the order must follow the enum: Signless is 0 and
  // prints as "none", which the parser maps back to Signless.
  static constexpr const char *words[] = {"none", "signed", "unsigned"};
  printer << "<" << words[static_cast<uint32_t>(getSignedness())] << ", " << getWidth() << ">";
}

dosk::LogicalResult TestIntegerType::verify(EmitErrorFn, unsigned width, Signedness) {
  return dosk::success(width <= 8);
}

/// Reads text such as `<{a,i32}, {b,f32}>`.
Type StructType::parse(AsmParser &parser) {
  dosk::SmallVector<FieldInfo> fields;
  if (parser.parseLess())
    return {};
  // A field starts with a brace, so "<>" gives a struct without fields. A comma after the last
  // field is accepted too, because the next round finds no brace and ends the loop.
  while (succeeded(parser.parseOptionalLeftBrace())) {
    // The reference stays valid because nothing is appended until this field is complete. The name
    // is a view that doesn't own its text, which is why keepParameter copies it into the context.
    FieldInfo &field = fields.emplace_back();
    if (parser.parseKeyword(&field.name) || parser.parseComma() || parser.parseType(field.type) ||
        parser.parseRightBrace())
      return {};
    if (parser.parseOptionalComma())
      break;
  }
  if (parser.parseGreater())
    return {};
  return get(parser.getContext(), fields);
}

void StructType::print(AsmPrinter &printer) const {
  printer << "<";
  pyxo::detail::printJoined(getFields(), printer, [&](const FieldInfo &field) {
    printer << "{" << field.name << "," << field.type << "}";
  });
  printer << ">";
}

Type TestTypeNewlineAndIndentType::parse(AsmParser &parser) {
  // Line breaks and indentation count as white space, so the three printed lines are read as three
  // tokens.
  if (parser.parseLess() || parser.parseKeyword("indented_content") || parser.parseGreater())
    return {};
  return get(parser.getContext());
}

void TestTypeNewlineAndIndentType::print(AsmPrinter &printer) const {
  printer << "<";
  // Indentation must change before the line break that it is meant for. Increasing it first
  // indents the content line, and decreasing it before the second break puts the closing bracket
  // back at the outer level.
  printer.increaseIndentation();
  printer.printNewline();
  printer << "indented_content";
  printer.decreaseIndentation();
  printer.printNewline();
  printer << ">";
}

}  // namespace test
