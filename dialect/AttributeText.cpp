/*
 * Reads and prints attribute bodies and single parameters by hand. The parse functions take their
 * tokens in order and stop at the first failure; a parse method then returns a null attribute, so
 * nothing half-read is built. A parse function and the print function with the same ending form a
 * pair: what one writes the other must accept, so change them together. Types that a reader fills
 * in by itself, such as i64 or none, are left out by the printer.
 */
#include <limits>

#include "attributes/Compound.h"
#include "attributes/Parameters.h"
#include "attributes/Structs.h"
#include "dialect/ValueText.h"
#include "pyxo/ir/Builders.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"

// The bodies of those attributes that no form describes.

using namespace pyxo;

namespace test {

dosk::ParseResult parseOpenIntegers(AsmParser &parser, dosk::SmallVectorImpl<int> &integers) {
  if (parser.parseLeftSquare())
    return dosk::failure();
  // Accepts `[]`, `[1, 2]` and `[1, 2, ]`: after a comma the next integer may be missing, and the
  // bracket then ends the list.
  do {
    int integer = 0;
    OptionalParseResult read = parser.parseOptionalInteger(integer);
    if (!read.has_value())
      break;
    if (*read)
      return dosk::failure();
    integers.push_back(integer);
  } while (succeeded(parser.parseOptionalComma()));
  return parser.parseRightSquare();
}

dosk::ParseResult parseIntArray(AsmParser &parser, dosk::SmallVectorImpl<int> &integers) {
  // Each integer is read straight into a new slot; the reference is used before the next slot can
  // move it.
  if (parser.parseLeftSquare() ||
      parser.parseCommaSeparatedList([&] { return parser.parseInteger(integers.emplace_back()); }))
    return dosk::failure();
  return parser.parseRightSquare();
}
void printIntArray(AsmPrinter &printer, dosk::ArrayRef<int> integers) { printer << "[" << integers << "]"; }

void printTypedIntegers(AsmPrinter &printer, dosk::ArrayRef<AttrWithTypeBuilderAttr> integers) {
  pyxo::detail::printJoined(integers, printer, [&](AttrWithTypeBuilderAttr integer) {
    // The short form is for an integer whose own type equals that of the attribute inside; others
    // are written in full.
    if (integer.getType() == integer.getAttr().getType())
      printer.printStrippedAttrOrType(integer);
    else
      printer << integer;
  });
}

// Stands for `?`. The lowest number is thereby taken and cannot be an index itself.
static constexpr int64_t dynamicIndex = std::numeric_limits<int64_t>::min();

dosk::ParseResult parseDynamicIndex(AsmParser &parser, int64_t &value) {
  if (parser.parseOptionalQuestion())
    return parser.parseInteger(value);
  value = dynamicIndex;
  return dosk::success();
}
void printDynamicIndex(AsmPrinter &printer, int64_t value) {
  if (value == dynamicIndex)
    printer << "?";
  else
    printer << value;
}

dosk::ParseResult parseIntegerOrArray(AsmParser &parser, ArrayAttr &array) {
  int64_t value = 0;
  OptionalParseResult read = parser.parseOptionalInteger(value);
  if (!read.has_value())
    return parser.parseAttribute(array);
  // `5` becomes `[5 : i64]`. The array is set even if reading failed, so callers must look at the
  // result first.
  array = parser.getBuilder().getArrayAttr(parser.getBuilder().getI64IntegerAttr(value));
  return *read;
}
void printIntegerOrArray(AsmPrinter &printer, ArrayAttr array) {
  // A bare number would take the type i64 when it is read.
  IntegerAttr only = array.size() == 1 ? dyn_cast<IntegerAttr>(array[0]) : IntegerAttr();
  if (only && only.getType().isSignlessInteger(64))
    printer << only.getInt();
  else
    printer << array;
}

Attribute CompoundAAttr::parse(AsmParser &parser, Type) { return parseCompound<CompoundAAttr>(parser); }
void CompoundAAttr::print(AsmPrinter &printer) const { printCompound(printer, *this); }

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

dosk::LogicalResult TestAttrWithFormatAttr::verify(EmitErrorFn emitError, int64_t one, std::string,
                                                   IntegerAttr, dosk::ArrayRef<int> four, uint64_t,
                                                   dosk::ArrayRef<int>,
                                                   dosk::ArrayRef<AttrWithTypeBuilderAttr>) {
  // With `one` = 3, `four` needs three integers; the other parameters are free.
  if (one == static_cast<int64_t>(four.size()))
    return dosk::success();
  // May be empty, when a caller wants only the answer.
  if (emitError)
    emitError() << "expected 'one' to equal 'four.size()'";
  return dosk::failure();
}

/// The type stands on a line of its own.
Attribute TestAttrNewlineAndIndentAttr::parse(AsmParser &parser, Type) {
  Type type;
  if (parser.parseLess() || parser.parseType(type) || parser.parseGreater())
    return {};
  return get(parser.getContext(), type);
}

void TestAttrNewlineAndIndentAttr::print(AsmPrinter &printer) const {
  printer << "<";
  // The indentation has to change before each line break, which writes it: the type stands one
  // level deeper, and `>` returns to the old level.
  printer.increaseIndentation();
  printer.printNewline();
  printer << getIndentType();
  printer.decreaseIndentation();
  printer.printNewline();
  printer << ">";
}

dosk::ParseResult parseTrueFalse(AsmParser &parser, std::optional<int> &value) {
  bool isTrue = false;
  if (parser.parseInteger(isTrue))
    return dosk::failure();
  value = isTrue;
  return dosk::success();
}
// No value counts as 0, and any number but 0 as true, so 7 comes back as 1.
void printTrueFalse(AsmPrinter &printer, std::optional<int> value) { printer << (value.value_or(0) != 0); }

dosk::ParseResult parseNamedFloat(AsmParser &parser, StringAttr &format, dosk::APFloat &value) {
  std::string name;
  if (parser.parseString(name) || parser.parseColon())
    return dosk::failure();
  format = StringAttr::get(parser.getContext(), name);
  // The name comes first because it picks the precision in which the number is read.
  if (name == "float")
    return parser.parseFloat(dosk::APFloat::IEEEsingle(), value);
  if (name == "double")
    return parser.parseFloat(dosk::APFloat::IEEEdouble(), value);
  if (name == "fp80")
    return parser.parseFloat(dosk::APFloat::x87DoubleExtended(), value);
  return parser.emitError(parser.getCurrentLocation(),
                          "unknown float type, expected 'float', 'double' or 'fp80'");
}
void printNamedFloat(AsmPrinter &printer, StringAttr format, const dosk::APFloat &value) {
  printer << format << " : ";
  printer.printFloat(value);
}

dosk::ParseResult parseAliasOrText(AsmParser &parser, StringAttr &value) {
  std::string text;
  if (failed(parser.parseOptionalKeywordOrString(text)))
    return parser.parseAttribute(value);
  Type type = parser.getBuilder().getNoneType();
  // Without a colon the type stays none, which is why the printer omits that type.
  if (succeeded(parser.parseOptionalColon()) && parser.parseType(type))
    return dosk::failure();
  value = StringAttr::get(text, type);
  return dosk::success();
}
void printAliasOrText(AsmPrinter &printer, StringAttr value) {
  // A null value has no text or type to ask for. The alias is printed by the test itself, and the
  // rest follows only if there is none.
  if (!value) {
    printer << value;
  } else if (failed(printer.printAlias(value))) {
    printer.printKeywordOrString(value.getValue());
    if (!isa<NoneType>(value.getType()))
      printer << " : " << value.getType();
  }
}

}  // namespace test
