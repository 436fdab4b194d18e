#pragma once

#include <cstdint>

#include "pyxo/text/AsmPrinter.h"
#include "test-dialect/attributes/Compound.h"

namespace test {

/// A list such as "[1, 2]", with at least one integer.
dosk::ParseResult parseIntArray(pyxo::AsmParser &parser, dosk::SmallVectorImpl<int> &integers);
void printIntArray(pyxo::AsmPrinter &printer, dosk::ArrayRef<int> integers);

/// Prints the short form of each element whose number has the type of the element.
void printTypedIntegers(pyxo::AsmPrinter &printer, dosk::ArrayRef<AttrWithTypeBuilderAttr> integers);

/// A number, or "?" for the smallest one.
dosk::ParseResult parseDynamicIndex(pyxo::AsmParser &parser, int64_t &value);
void printDynamicIndex(pyxo::AsmPrinter &printer, int64_t value);

/// An array, or a number for an array that contains only this number.
dosk::ParseResult parseIntegerOrArray(pyxo::AsmParser &parser, pyxo::ArrayAttr &array);
void printIntegerOrArray(pyxo::AsmPrinter &printer, pyxo::ArrayAttr array);

}  // namespace test
