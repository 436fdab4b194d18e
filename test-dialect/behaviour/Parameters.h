#pragma once

#include "pyxo/text/AsmParser.h"
#include "pyxo/text/AsmPrinter.h"

namespace test {

/// In text, `true` stands for 1, and `false` for 0.
dosk::ParseResult parseTrueFalse(pyxo::AsmParser &parser, std::optional<int> &value);
void printTrueFalse(pyxo::AsmPrinter &printer, std::optional<int> value);

/// The next two functions read and print text such as `"double" : 1.5`.
dosk::ParseResult parseNamedFloat(pyxo::AsmParser &parser, pyxo::StringAttr &format, dosk::APFloat &value);
void printNamedFloat(pyxo::AsmPrinter &printer, pyxo::StringAttr format, const dosk::APFloat &value);

}  // namespace test
