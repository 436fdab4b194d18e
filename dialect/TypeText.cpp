/*
 * Reads and writes the part in angle brackets after a type's name. Each `parse` has a `print`
 * whose output it can read back, so the two must change together. A null type means failure; the
 * parser's calls return true when they fail, which is why they are chained with `||`.
 * `keepParameter` serves the storage of struct types: it makes their fields outlive the text they
 * were parsed from.
 */
#include "dialect/TypeParameters.h"
#include "dialect/ValueText.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"
#include "types/Compound.h"
#include "types/Interfaces.h"

// The bodies of those types that no form describes.

using namespace pyxo;

namespace test {

Type CompoundAType::parse(AsmParser &parser) { return parseCompound<CompoundAType>(parser); }
void CompoundAType::print(AsmPrinter &printer) const { printCompound(printer, *this); }

// Upper and lower case count as the same. Short words are only read: <U, 8> is printed as
// <unsigned, 8>.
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

/// <unsigned, 8>
Type TestIntegerType::parse(AsmParser &parser) {
  if (parser.parseLess())
    return {};
  // Remembered so that an unknown word is reported where it stands.
  SourcePosition start = parser.getCurrentLocation();
  dosk::StringRef word;
  if (parser.parseAnyKeyword(word))
    return {};
  std::optional<Signedness> signedness = symbolizeSignedness(word);
  if (!signedness) {
    parser.emitError(start) << "expected signed, unsigned, or none";
    return {};
  }
  int width = 0;
  if (parser.parseComma() || parser.parseInteger(width) || parser.parseGreater())
    return {};
  // The checked form runs `verify` on the parameters and gives a null type if they are refused.
  return parser.getChecked<TestIntegerType>(parser.getNameLocation(), parser.getContext(),
                                            static_cast<unsigned>(width), *signedness);
}

void TestIntegerType::print(AsmPrinter &printer) const {
  // Indexed by the value of the enumeration, so the order must follow that of its cases: signless,
  // signed, unsigned.
  static constexpr const char *words[] = {"none", "signed", "unsigned"};
  printer << "<" << words[static_cast<uint32_t>(getSignedness())] << ", " << getWidth() << ">";
}

// Widths from 0 to 8 pass. A negative width from the text arrives as a huge unsigned number, -1 as
// 4294967295, and is refused.
dosk::LogicalResult TestIntegerType::verify(EmitErrorFn, unsigned width, Signedness) {
  return dosk::success(width <= 8);
}

dosk::ArrayRef<FieldInfo> keepParameter(StorageUniquer::StorageAllocator &allocator,
                                        dosk::ArrayRef<FieldInfo> &&fields) {
  // Copying the array alone would leave each name pointing into the caller's text. The names are
  // therefore copied first, then the array that refers to the copies.
  dosk::SmallVector<FieldInfo> kept;
  for (const FieldInfo &field : fields)
    kept.push_back({allocator.copyInto(field.name), field.type});
  return allocator.copyInto(dosk::ArrayRef<FieldInfo>(kept));
}

/// <{a,i32}, {b,f32}>
Type StructType::parse(AsmParser &parser) {
  dosk::SmallVector<FieldInfo> fields;
  if (parser.parseLess())
    return {};
  // No brace at all gives a struct without fields, "<>". A comma after the last field is accepted,
  // since the loop then finds no brace and ends.
  while (succeeded(parser.parseOptionalLeftBrace())) {
    // The reference is used only in this round; the next `emplace_back` may move the elements.
    FieldInfo &field = fields.emplace_back();
    if (parser.parseAnyKeyword(field.name) || parser.parseComma() || parser.parseType(field.type) ||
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

/// <10>
Type TestTypeWithLayoutType::parse(AsmParser &parser) {
  unsigned key = 0;
  if (parser.parseLess() || parser.parseInteger(key) || parser.parseGreater())
    return {};
  return get(parser.getContext(), key);
}

void TestTypeWithLayoutType::print(AsmPrinter &printer) const { printer << "<" << getKey() << ">"; }

Type TestTypeNewlineAndIndentType::parse(AsmParser &parser) {
  if (parser.parseLess() || parser.parseKeyword("indented_content") || parser.parseGreater())
    return {};
  return get(parser.getContext());
}

void TestTypeNewlineAndIndentType::print(AsmPrinter &printer) const {
  printer << "<";
  // The indentation changes before each line break, because the break writes the indentation of
  // the line it starts. The content is thus indented and the closing bracket is not.
  printer.increaseIndentation();
  printer.printNewline();
  printer << "indented_content";
  printer.decreaseIndentation();
  printer.printNewline();
  printer << ">";
}

}  // namespace test
