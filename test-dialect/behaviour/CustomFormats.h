#pragma once

#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"

// The functions behind `custom NAME(...)` in the forms of types: `parseNAME` and `printNAME`.

namespace test {

inline dosk::ParseResult parseSingleInt(pyxo::AsmParser &parser, int &value) {
  return parser.parseInteger(value);
}
inline void printSingleInt(pyxo::AsmPrinter &printer, int value) { printer << value; }

/// Skips `count` integers, and reads the next one.
dosk::ParseResult parseFillersAndInt(pyxo::AsmParser &parser, int count, std::optional<int> &value);
void printFillersAndInt(pyxo::AsmPrinter &printer, int count, std::optional<int> value);

/// Returns an f64 zero if no number follows. `printFloatUnlessZero` omits this number.
dosk::ParseResult parseFloatOrZero(pyxo::AsmParser &parser, dosk::APFloat &value);
void printFloatUnlessZero(pyxo::AsmPrinter &printer, const dosk::APFloat &value);

inline dosk::ParseResult parseRawQuotedString(pyxo::AsmParser &parser, std::string &text) {
  return parser.parseString(text);
}
inline void printRawQuotedString(pyxo::AsmPrinter &printer, dosk::StringRef text) {
  printer.printString(text);
}

/// Expects `text`, which was read before, once more as a keyword.
inline dosk::ParseResult parseEchoedKeyword(pyxo::AsmParser &parser, const dosk::StringRef &text) {
  return parser.parseKeyword(text);
}
inline void printEchoedKeyword(pyxo::AsmPrinter &printer, dosk::StringRef text) { printer << text; }

}  // namespace test
