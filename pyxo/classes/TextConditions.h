#pragma once

#include <algorithm>

#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Operation.h"

// What has to hold of an operation so that its own text can say all of it. Otherwise it prints in the generic
// form: what is printed has to read back as the same. The conditions of generated classes are made of these.

namespace pyxo {

/// For text that consists of words.
inline bool hasNothingButAttributes(Operation *op) {
  return !op->getNumOperands() && !op->getNumResults() && !op->getNumRegions() && !op->getNumSuccessors();
}

/// Parsers that complete regions leave none without blocks.
inline bool haveBlocks(dosk::ArrayRef<Region> regions) {
  return std::none_of(regions.begin(), regions.end(), [](const Region &region) { return region.empty(); });
}

/// Text may name the arguments of a region without their types, which are then taken to be indices.
PYXO_EXPORT bool haveIndexArguments(Region &region);

/// Text may leave the type of an attribute to another attribute, under which not everything can be read.
PYXO_EXPORT bool isReadableAs(Type type, Attribute attribute);

/// Text that gives a string alone gives it no type.
inline bool isUntyped(StringAttr string) { return !string || isa<NoneType>(string.getType()); }

/// Before a ":" that the form goes on with, an attribute that may have a type has to show it.
PYXO_EXPORT bool showsItsType(Attribute attribute);

/// Behind an attribute, parentheses are what the form goes on with, and not the attribute's type.
PYXO_EXPORT bool hasTypeWithoutParentheses(Attribute attribute);

}  // namespace pyxo
