#pragma once

#include "attributes/Attributes.h"
#include "pyxo/interfaces/IteratorType.h"
#include "pyxo/ops/Enumeration.h"
#include "pyxo/text/AsmPrinter.h"

// How attributes and types write what no form describes. The functions are those that definitions name.

/// So that messages can name its cases.
template <>
struct pyxo::EnumerationOf<pyxo::utils::IteratorType> {
  static constexpr EnumerationCase cases[] = {{"parallel", 0}, {"reduction", 1}};
  static constexpr EnumerationDescription description = {"::pyxo::utils::IteratorType", "iterator type", 32,
                                                         cases};
};

namespace test {

inline void printIteratorType(pyxo::AsmPrinter &printer, pyxo::utils::IteratorType type) {
  printer << stringifyIteratorType(type);
}

/// "[1, 2]". A comma may stand at the end, and nothing at all between the brackets.
dosk::ParseResult parseOpenIntegers(pyxo::AsmParser &parser, dosk::SmallVectorImpl<int> &integers);

/// <1, i32, [2, 3]>, for the attribute and the type with such a body.
template <class Compound>
Compound parseCompound(pyxo::AsmParser &parser) {
  int width = 0;
  pyxo::Type type;
  dosk::SmallVector<int> integers;
  if (parser.parseLess() || parser.parseInteger(width) || parser.parseComma() || parser.parseType(type) ||
      parser.parseComma() || parseOpenIntegers(parser, integers) || parser.parseGreater())
    return {};
  return Compound::get(parser.getContext(), width, type, integers);
}
template <class Compound>
void printCompound(pyxo::AsmPrinter &printer, Compound value) {
  printer << "<" << value.getWidthOfSomething() << ", " << value.getOneType() << ", ["
          << value.getArrayOfInts() << "]>";
}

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

/// `true` or `false` for 1 or 0.
dosk::ParseResult parseTrueFalse(pyxo::AsmParser &parser, std::optional<int> &value);
void printTrueFalse(pyxo::AsmPrinter &printer, std::optional<int> value);

/// "double" : 1.5
dosk::ParseResult parseNamedFloat(pyxo::AsmParser &parser, pyxo::StringAttr &format, dosk::APFloat &value);
void printNamedFloat(pyxo::AsmPrinter &printer, pyxo::StringAttr format, const dosk::APFloat &value);

/// A string by its alias, else as a word or in quotes.
dosk::ParseResult parseAliasOrText(pyxo::AsmParser &parser, pyxo::StringAttr &value);
void printAliasOrText(pyxo::AsmPrinter &printer, pyxo::StringAttr value);

}  // namespace test
