#include "attributes/Compound.h"
#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"

// The bodies of those attributes that no form describes.

using namespace pyxo;

namespace test {

/// 1, i32, [2, 3]
Attribute CompoundAAttr::parse(AsmParser &parser, Type) {
  int width = 0;
  Type type;
  if (parser.parseLess() || parser.parseInteger(width) || parser.parseComma() || parser.parseType(type) ||
      parser.parseComma() || parser.parseLeftSquare())
    return {};
  dosk::SmallVector<int> integers;
  do {
    int integer = 0;
    OptionalParseResult read = parser.parseOptionalInteger(integer);
    if (!read.has_value())
      break;
    if (*read)
      return {};
    integers.push_back(integer);
  } while (succeeded(parser.parseOptionalComma()));
  if (parser.parseRightSquare() || parser.parseGreater())
    return {};
  return get(parser.getContext(), width, type, integers);
}

void CompoundAAttr::print(AsmPrinter &printer) const {
  printer << "<" << getWidthOfSomething() << ", " << getOneType() << ", [" << getArrayOfInts() << "]>";
}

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

}  // namespace test
