#include "test-dialect/attributes/Structs.h"

#include <limits>

#include "pyxo/ir/Builders.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"
#include "test-dialect/behaviour/Structs.h"

using namespace pyxo;

namespace test {

dosk::ParseResult parseIntArray(AsmParser &parser, dosk::SmallVectorImpl<int> &integers) {
  if (parser.parseLeftSquare() ||
      parser.parseCommaSeparatedList([&] { return parser.parseInteger(integers.emplace_back()); }))
    return dosk::failure();
  return parser.parseRightSquare();
}
void printIntArray(AsmPrinter &printer, dosk::ArrayRef<int> integers) { printer << "[" << integers << "]"; }

void printTypedIntegers(AsmPrinter &printer, dosk::ArrayRef<AttrWithTypeBuilderAttr> integers) {
  pyxo::detail::printJoined(integers, printer, [&](AttrWithTypeBuilderAttr integer) {
    if (integer.getType() == integer.getAttr().getType())
      integer.print(printer);
    else
      printer << integer;
  });
}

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
  array = parser.getBuilder().getArrayAttr(parser.getBuilder().getI64IntegerAttr(value));
  return *read;
}
void printIntegerOrArray(AsmPrinter &printer, ArrayAttr array) {
  // Only an i64 can be printed without brackets: the parser gives such a number this type.
  IntegerAttr only = array.size() == 1 ? dyn_cast<IntegerAttr>(array[0]) : IntegerAttr();
  if (only && only.getType().isSignlessInteger(64))
    printer << only.getInt();
  else
    printer << array;
}

dosk::LogicalResult TestAttrWithFormatAttr::verify(EmitErrorFn emitError, int64_t one, std::string,
                                                   IntegerAttr, dosk::ArrayRef<int> four, uint64_t,
                                                   dosk::ArrayRef<int>,
                                                   dosk::ArrayRef<AttrWithTypeBuilderAttr>) {
  if (one == static_cast<int64_t>(four.size()))
    return dosk::success();
  return emitOptionalError(emitError, "expected 'one' to equal 'four.size()'");
}

}  // namespace test
