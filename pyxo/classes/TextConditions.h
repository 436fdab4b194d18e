#pragma once

#include <algorithm>

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Operation.h"

// Conditions under which the custom form of an operation is complete, so that its text reads back as the same
// operation. Otherwise, the operation is printed in the generic form. Generated classes combine these
// conditions.

namespace pyxo {

/// For a form without operands, results, regions and successors.
inline bool hasNothingButAttributes(Operation *op) {
  return !op->getNumOperands() && !op->getNumResults() && !op->getNumRegions() && !op->getNumSuccessors();
}

/// For a form whose parser adds a block to each empty region.
inline bool haveBlocks(dosk::ArrayRef<Region> regions) {
  return std::none_of(regions.begin(), regions.end(), [](const Region &region) { return region.empty(); });
}

/// For a form that omits the types of region arguments: the parser then uses `index`.
PYXO_EXPORT bool haveIndexArguments(Region &region);

/// For a form that omits the type of an attribute because another attribute determines it. Whether the text
/// of `attribute` reads back as the same attribute if the parser expects `type`.
PYXO_EXPORT bool isReadableAs(Type type, Attribute attribute);

/// For a form that prints a string without its type: the parser then creates an untyped string.
inline bool isUntyped(StringAttr string) { return !string || isa<NoneType>(string.getType()); }

/// For a form in which ":" follows the attribute. The text must not end with an attribute that omits its type
/// `none`, because the parser would read the ":" as the beginning of this type.
PYXO_EXPORT bool showsItsType(Attribute attribute);

/// For a form that prints an attribute with its type. This must not be a function type: in an operation, the
/// parser reads ": (" after an attribute as the next element of the form.
PYXO_EXPORT bool hasTypeWithoutParentheses(Attribute attribute);

}  // namespace pyxo
