#pragma once

#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"

// The custom directives in the forms of types. For a directive NAME there are `parseNAME` and `printNAME`.

namespace test {

inline dosk::ParseResult parseSingleInt(pyxo::AsmParser &parser, int &value) {
  return parser.parseInteger(value);
}
inline void printSingleInt(pyxo::AsmPrinter &printer, int value) { printer << value; }

/// As many numbers as `count` says, which mean nothing, and one more.
dosk::ParseResult parseFillersAndInt(pyxo::AsmParser &parser, int count, std::optional<int> &value);
void printFillersAndInt(pyxo::AsmPrinter &printer, int count, std::optional<int> value);

/// Nothing stands for the zero of 64-bit floats.
dosk::ParseResult parseFloatOrZero(pyxo::AsmParser &parser, dosk::APFloat &value);
void printFloatUnlessZero(pyxo::AsmPrinter &printer, const dosk::APFloat &value);

inline dosk::ParseResult parseRawQuotedString(pyxo::AsmParser &parser, std::string &text) {
  return parser.parseString(text);
}
inline void printRawQuotedString(pyxo::AsmPrinter &printer, dosk::StringRef text) {
  printer.printString(text);
}

/// The text that was read before, as a keyword.
inline dosk::ParseResult parseEchoedKeyword(pyxo::AsmParser &parser, const dosk::StringRef &text) {
  return parser.parseKeyword(text);
}
inline void printEchoedKeyword(pyxo::AsmPrinter &printer, dosk::StringRef text) { printer << text; }

}  // namespace test
