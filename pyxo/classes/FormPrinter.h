#pragma once

#include "pyxo/classes/PropertyTable.h"
#include "pyxo/classes/ShortText.h"
#include "pyxo/text/OpAsmPrinter.h"

// What the `print` functions of generated classes call for the elements of their forms.

namespace pyxo {

/// Joined by ", ".
PYXO_EXPORT void printTypes(OpAsmPrinter &printer, TypeRange types);
/// The one type of an optional group, or null.
inline Type getFirstType(TypeRange types) { return types.empty() ? Type() : types[0]; }

/// "(%a, %b), ()".
PYXO_EXPORT void printOperandGroups(OpAsmPrinter &printer, const OperandRangeRange &groups);
PYXO_EXPORT void printOperandGroupTypes(OpAsmPrinter &printer, const OperandRangeRange &groups);
PYXO_EXPORT void printSuccessors(OpAsmPrinter &printer, SuccessorRange successors);

/// What the parser of the same form adds by itself to a region that it has read.
enum class RegionText {
  /// Nothing.
  Full,
  /// A block, where there is none.
  ImplicitBlock,
  /// A terminator that holds nothing, where there is none.
  ImplicitTerminator,
};
PYXO_EXPORT void printFormRegion(OpAsmPrinter &printer, Region &region, RegionText text);
PYXO_EXPORT void printFormRegions(OpAsmPrinter &printer, dosk::MutableArrayRef<Region> regions,
                                  RegionText text);

/// The attributes that no other element has written, without those that hold their default.
PYXO_EXPORT void printAttributeDictionary(OpAsmPrinter &printer, Operation *op,
                                          const OperationDescription &description,
                                          dosk::ArrayRef<dosk::StringRef> written, bool hasKeyword = false);
/// The same for the properties, as one attribute between "<" and ">".
PYXO_EXPORT void printPropertyDictionary(OpAsmPrinter &printer, Operation *op,
                                         const OperationDescription &description,
                                         dosk::ArrayRef<dosk::StringRef> written);
/// Whether an attribute is there and is not what its absence would mean.
PYXO_EXPORT bool differsFromDefault(Operation *op, const OperationDescription &description,
                                    dosk::StringRef attribute);

}  // namespace pyxo
