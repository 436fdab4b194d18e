/*
 * Reads and prints attribute parameters in forms of their own: a type on an indented line, an
 * optional integer as a boolean, and a float after the name of its format. Parsers return a
 * failure, or a null attribute, at the first mismatch.
 */
#include "test-dialect/attributes/Parameters.h"

#include "test-dialect/behaviour/Parameters.h"

using namespace pyxo;

namespace test {

/// The type is written on its own line.
Attribute TestAttrNewlineAndIndentAttr::parse(AsmParser &parser, Type) {
  Type type;
  if (parser.parseLess() || parser.parseType(type) || parser.parseGreater())
    return {};
  return get(parser.getContext(), type);
}

void TestAttrNewlineAndIndentAttr::print(AsmPrinter &printer) const {
  printer << "<";
  // Indentation changes before each line break, so that the type is indented and the closing
  // bracket is not.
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
// An absent value prints like 0 and any other number like 1, so 5 is read back as 1.
void printTrueFalse(AsmPrinter &printer, std::optional<int> value) { printer << (value.value_or(0) != 0); }

dosk::ParseResult parseNamedFloat(AsmParser &parser, StringAttr &format, dosk::APFloat &value) {
  std::string name;
  if (parser.parseString(name) || parser.parseColon())
    return dosk::failure();
  // The format is set even if the name is rejected below.
  format = StringAttr::get(parser.getContext(), name);
  // The name selects the precision in which the number after the colon is read.
  if (name == "float")
    return parser.parseFloat(dosk::APFloat::semIEEEsingle, value);
  if (name == "double")
    return parser.parseFloat(dosk::APFloat::semIEEEdouble, value);
  if (name == "fp80")
    return parser.parseFloat(dosk::APFloat::semX87DoubleExtended, value);
  return parser.emitError(parser.getCurrentLocation(),
                          "unknown float type, expected 'float', 'double' or 'fp80'");
}
void printNamedFloat(AsmPrinter &printer, StringAttr format, const dosk::APFloat &value) {
  printer << format << " : ";
  printer.printFloat(value);
}

}  // namespace test
