#pragma once

#include <cstdint>

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Ranges.h"
#include "pyxo/text/OpAsmParser.h"
#include "pyxo/text/OpAsmPrinter.h"
#include "test-dialect/Export.h"

// The functions behind `custom NAME(...)` in forms: `parseNAME` and `printNAME`. The form writes the blank
// before the directive, and `printNAME` all others. If a parse function returns `bool`, true means failure.

namespace test {

using UnresolvedOperand = pyxo::OpAsmParser::UnresolvedOperand;

// Text such as `%a, %b -> (%c, %d)`.

TEST_EXPORT dosk::ParseResult parseCustomDirectiveOperands(
    pyxo::OpAsmParser &parser, UnresolvedOperand &operand, std::optional<UnresolvedOperand> &optionalOperand,
    dosk::SmallVectorImpl<UnresolvedOperand> &variadicOperands);
TEST_EXPORT void printCustomDirectiveOperands(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                              pyxo::Value operand, pyxo::Value optionalOperand,
                                              pyxo::OperandRange variadicOperands);

// Text such as `: i32, i64 -> (f32, f64)`.

TEST_EXPORT dosk::ParseResult parseCustomDirectiveResults(pyxo::OpAsmParser &parser, pyxo::Type &type,
                                                          pyxo::Type &optionalType,
                                                          dosk::SmallVectorImpl<pyxo::Type> &variadicTypes);
TEST_EXPORT void printCustomDirectiveResults(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                             pyxo::Type type, pyxo::Type optionalType,
                                             pyxo::TypeRange variadicTypes);

/// The keyword `type_refs_capture` and text such as `: i32, i64 -> (f32, f64)`, which must repeat the given
/// types.
TEST_EXPORT dosk::ParseResult parseCustomDirectiveWithTypeRefs(
    pyxo::OpAsmParser &parser, pyxo::Type type, pyxo::Type optionalType,
    const dosk::SmallVectorImpl<pyxo::Type> &variadicTypes);
TEST_EXPORT void printCustomDirectiveWithTypeRefs(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                                  pyxo::Type type, pyxo::Type optionalType,
                                                  pyxo::TypeRange variadicTypes);

TEST_EXPORT dosk::ParseResult parseCustomDirectiveOperandsAndTypes(
    pyxo::OpAsmParser &parser, UnresolvedOperand &operand, std::optional<UnresolvedOperand> &optionalOperand,
    dosk::SmallVectorImpl<UnresolvedOperand> &variadicOperands, pyxo::Type &type, pyxo::Type &optionalType,
    dosk::SmallVectorImpl<pyxo::Type> &variadicTypes);
TEST_EXPORT void printCustomDirectiveOperandsAndTypes(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                                      pyxo::Value operand, pyxo::Value optionalOperand,
                                                      pyxo::OperandRange variadicOperands, pyxo::Type type,
                                                      pyxo::Type optionalType, pyxo::TypeRange variadicTypes);

// Text such as `{...}, {...}`.

TEST_EXPORT dosk::ParseResult parseCustomDirectiveRegions(
    pyxo::OpAsmParser &parser, pyxo::Region &region,
    dosk::SmallVectorImpl<std::unique_ptr<pyxo::Region>> &otherRegions);
TEST_EXPORT void printCustomDirectiveRegions(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                             pyxo::Region &region,
                                             dosk::MutableArrayRef<pyxo::Region> otherRegions);

// Successors.

/// Reads `^a`, or `^a, ^b`. The operation then has the successors `^a, ^b, ^b`. Prints only the first two of
/// them.
TEST_EXPORT dosk::ParseResult parseCustomDirectiveSuccessors(
    pyxo::OpAsmParser &parser, pyxo::Block *&successor,
    dosk::SmallVectorImpl<pyxo::Block *> &otherSuccessors);
TEST_EXPORT void printCustomDirectiveSuccessors(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                                pyxo::Block *successor, pyxo::SuccessorRange otherSuccessors);

// Attributes.

TEST_EXPORT dosk::ParseResult parseCustomDirectiveAttributes(pyxo::OpAsmParser &parser,
                                                             pyxo::IntegerAttr &attribute,
                                                             pyxo::IntegerAttr &optionalAttribute);
TEST_EXPORT void printCustomDirectiveAttributes(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                                pyxo::Attribute attribute, pyxo::Attribute optionalAttribute);

TEST_EXPORT dosk::ParseResult parseCustomDirectiveAttrDict(pyxo::OpAsmParser &parser,
                                                           pyxo::NamedAttrList &attributes);
TEST_EXPORT void printCustomDirectiveAttrDict(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                              pyxo::DictionaryAttr attributes);

/// A string. If two strings follow each other, the form prints the blank between them.
TEST_EXPORT dosk::ParseResult parseCustomDirectiveSpacing(pyxo::OpAsmParser &parser, pyxo::StringAttr &text);
TEST_EXPORT void printCustomDirectiveSpacing(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                             pyxo::Attribute text);

/// `1` if the operand that was read before is present, else `0`.
TEST_EXPORT dosk::ParseResult parseCustomDirectiveOptionalOperandRef(
    pyxo::OpAsmParser &parser, std::optional<UnresolvedOperand> &optionalOperand);
TEST_EXPORT void printCustomDirectiveOptionalOperandRef(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                                        pyxo::Value optionalOperand);

/// `(%a)`, or nothing.
TEST_EXPORT dosk::ParseResult parseCustomOptionalOperand(pyxo::OpAsmParser &parser,
                                                         std::optional<UnresolvedOperand> &optionalOperand);
TEST_EXPORT void printCustomOptionalOperand(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                            pyxo::Value optionalOperand);

/// Any number of regions with an integer, as in `case 1 {...}`.
TEST_EXPORT dosk::ParseResult parseSwitchCases(
    pyxo::OpAsmParser &parser, pyxo::DenseI64ArrayAttr &cases,
    dosk::SmallVectorImpl<std::unique_ptr<pyxo::Region>> &caseRegions);
TEST_EXPORT void printSwitchCases(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                  pyxo::DenseI64ArrayAttr cases, pyxo::RegionRange caseRegions);

// Properties.

TEST_EXPORT bool parseUsingPropertyInCustom(pyxo::OpAsmParser &parser, dosk::SmallVector<int64_t, 6> &values);
TEST_EXPORT void printUsingPropertyInCustom(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                            dosk::ArrayRef<int64_t> values);
TEST_EXPORT bool parseIntProperty(pyxo::OpAsmParser &parser, int64_t &value);
TEST_EXPORT void printIntProperty(pyxo::OpAsmPrinter &printer, pyxo::Operation *op, int64_t value);
/// A number, "=", and its sum with the number that was read before.
TEST_EXPORT bool parseSumProperty(pyxo::OpAsmParser &parser, int64_t &second, int64_t first);
TEST_EXPORT void printSumProperty(pyxo::OpAsmPrinter &printer, pyxo::Operation *op, int64_t second,
                                  int64_t first);

/// `foo 1 : i32`, or nothing.
TEST_EXPORT pyxo::OptionalParseResult parseOptionalCustomParser(pyxo::AsmParser &parser,
                                                                pyxo::IntegerAttr &result);
TEST_EXPORT void printOptionalCustomParser(pyxo::AsmPrinter &printer, pyxo::Operation *op,
                                           pyxo::IntegerAttr result);

/// An attribute without its type, which is given by another attribute.
TEST_EXPORT dosk::ParseResult parseAttrElideType(pyxo::AsmParser &parser, pyxo::TypeAttr type,
                                                 pyxo::Attribute &attribute);
TEST_EXPORT void printAttrElideType(pyxo::AsmPrinter &printer, pyxo::Operation *op, pyxo::TypeAttr type,
                                    pyxo::Attribute attribute);

// Directives that test `ref(...)` in a form. They read and print nothing.

TEST_EXPORT dosk::ParseResult parseDummyRegionRef(pyxo::OpAsmParser &parser, pyxo::Region &region);
TEST_EXPORT void printDummyRegionRef(pyxo::OpAsmPrinter &printer, pyxo::Operation *op, pyxo::Region &region);
TEST_EXPORT dosk::ParseResult parseDummySuccessorRef(pyxo::OpAsmParser &parser, pyxo::Block *successor);
TEST_EXPORT void printDummySuccessorRef(pyxo::OpAsmPrinter &printer, pyxo::Operation *op,
                                        pyxo::Block *successor);

}  // namespace test
