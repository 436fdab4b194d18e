#pragma once

#include <cstdint>

#include "pyxo/text/AsmPrinter.h"
#include "test-dialect/attributes/Compound.h"

namespace test {

/// "[1, 2]", with one integer at least.
dosk::ParseResult parseIntArray(pyxo::AsmParser &parser, dosk::SmallVectorImpl<int> &integers);
void printIntArray(pyxo::AsmPrinter &printer, dosk::ArrayRef<int> integers);

/// In short, where the number has the type of the whole.
void printTypedIntegers(pyxo::AsmPrinter &printer, dosk::ArrayRef<AttrWithTypeBuilderAttr> integers);

/// A number, or "?" for the smallest there is.
dosk::ParseResult parseDynamicIndex(pyxo::AsmParser &parser, int64_t &value);
void printDynamicIndex(pyxo::AsmPrinter &printer, int64_t value);

/// An array, or its only element where that is a number.
dosk::ParseResult parseIntegerOrArray(pyxo::AsmParser &parser, pyxo::ArrayAttr &array);
void printIntegerOrArray(pyxo::AsmPrinter &printer, pyxo::ArrayAttr array);

}  // namespace test
