#pragma once

#include "pyxo/classes/PropertyTable.h"
#include "pyxo/classes/ShortText.h"
#include "pyxo/text/OpAsmPrinter.h"

// The functions that generated classes call to print the elements of their forms.

namespace pyxo {

/// The type of an optional group; null if the group is empty.
inline Type getFirstType(TypeRange types) { return types.empty() ? Type() : types[0]; }

/// Prints each group in parentheses, as in `(%a, %b), ()`.
PYXO_EXPORT void printOperandGroups(OpAsmPrinter &printer, const OperandRangeRange &groups);
PYXO_EXPORT void printOperandGroupTypes(OpAsmPrinter &printer, const OperandRangeRange &groups);

/// The parts of a region that the printer may omit, because the parser of the form adds them.
enum class RegionText {
  /// The parser adds nothing.
  Full,
  /// The parser adds a block to an empty region.
  ImplicitBlock,
  /// The parser adds a terminator without operands, results and attributes.
  ImplicitTerminator,
};
PYXO_EXPORT void printFormRegion(OpAsmPrinter &printer, Region &region, RegionText text);
PYXO_EXPORT void printFormRegions(OpAsmPrinter &printer, dosk::MutableArrayRef<Region> regions,
                                  RegionText text);

/// Prints the attributes that no other element has printed, except attributes that have their default value.
PYXO_EXPORT void printAttributeDictionary(OpAsmPrinter &printer, Operation *op,
                                          const OperationDescription &description,
                                          dosk::ArrayRef<dosk::StringRef> written, bool hasKeyword = false);
/// Like `printAttributeDictionary`, for the properties: prints them as one attribute between "<" and ">".
PYXO_EXPORT void printPropertyDictionary(OpAsmPrinter &printer, Operation *op,
                                         const OperationDescription &description,
                                         dosk::ArrayRef<dosk::StringRef> written);
/// Whether the attribute is present and differs from its default.
PYXO_EXPORT bool differsFromDefault(Operation *op, const OperationDescription &description,
                                    dosk::StringRef attribute);

}  // namespace pyxo
