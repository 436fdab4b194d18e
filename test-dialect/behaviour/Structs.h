#pragma once

#include <cstdint>

#include "pyxo/text/AsmPrinter.h"
#include "test-dialect/attributes/Compound.h"

namespace test {

/// A list such as "[1, 2]", with at least one integer.
dosk::ParseResult parseIntArray(pyxo::AsmParser &parser, dosk::SmallVectorImpl<int> &integers);
void printIntArray(pyxo::AsmPrinter &printer, dosk::ArrayRef<int> integers);

/// Each of the attributes contains an integer, such as `1 : i32`, and has a type. If this type is also `i32`,
/// prints only the integer; otherwise prints the attribute in full.
void printTypedIntegers(pyxo::AsmPrinter &printer, dosk::ArrayRef<AttrWithTypeBuilderAttr> integers);

/// A dynamic index is written as "?", and stored as the smallest `int64_t`.
dosk::ParseResult parseDynamicIndex(pyxo::AsmParser &parser, int64_t &value);
void printDynamicIndex(pyxo::AsmPrinter &printer, int64_t value);

/// An array that contains only one i64 is written as a number, without brackets.
dosk::ParseResult parseIntegerOrArray(pyxo::AsmParser &parser, pyxo::ArrayAttr &array);
void printIntegerOrArray(pyxo::AsmPrinter &printer, pyxo::ArrayAttr array);

}  // namespace test
