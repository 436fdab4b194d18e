#include "test-dialect/behaviour/CustomFormats.h"

#include "pyxo/ir/BuiltinAttributes.h"

using namespace pyxo;

namespace test {

dosk::ParseResult parseFillersAndInt(AsmParser &parser, int count, std::optional<int> &value) {
  if (count < 0)
    return dosk::success();
  int number = 0;
  for (int64_t i = 0; i <= count; ++i)
    if (parser.parseInteger(number))
      return dosk::failure();
  value = number;
  return dosk::success();
}

void printFillersAndInt(AsmPrinter &printer, int count, std::optional<int> value) {
  if (count < 0)
    return;
  printer << " ";
  for (int i = 0; i < count; ++i)
    printer << i << " ";
  printer << value.value_or(0);
}

dosk::ParseResult parseFloatOrZero(AsmParser &parser, dosk::APFloat &value) {
  FloatAttr attribute;
  OptionalParseResult read = parser.parseOptionalAttribute(attribute);
  if (read.has_value() && *read)
    return dosk::failure();
  value = attribute ? attribute.getValue() : dosk::APFloat(0.0);
  return dosk::success();
}

/// The name of the type with this floating-point format.
static dosk::StringRef getWordForFormat(const dosk::fltSemantics &format) {
  constexpr std::pair<const dosk::fltSemantics *, const char *> words[] = {
      {&dosk::APFloat::semIEEEhalf, "f16"},   {&dosk::APFloat::semBFloat, "bf16"},
      {&dosk::APFloat::semIEEEsingle, "f32"}, {&dosk::APFloat::semX87DoubleExtended, "f80"},
      {&dosk::APFloat::semIEEEdouble, "f64"},
  };
  return std::find_if(std::begin(words), std::end(words) - 1,
                      [&](auto &entry) { return entry.first == &format; })
      ->second;
}

void printFloatUnlessZero(AsmPrinter &printer, const dosk::APFloat &value) {
  if (value == dosk::APFloat(0.0))
    return;
  printer.printFloat(value);
  // Only a finite f64 needs no type. Without a type, the parser reads a number as f64, but an infinity as an
  // integer, because it is printed in hexadecimal digits.
  if (&value.getSemantics() != &dosk::APFloat::semIEEEdouble || !value.isFinite())
    printer << " : " << getWordForFormat(value.getSemantics());
}

}  // namespace test
