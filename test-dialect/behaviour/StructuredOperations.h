#pragma once

#include "pyxo/interfaces/IteratorType.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Operation.h"

// Helpers for loop nests that are described by attributes, on any operation.

namespace test {

/// The attribute "indexing_maps". Null if it is missing.
pyxo::ArrayAttr findIndexingMaps(pyxo::Operation *op);
/// The kinds of the loops, from the attribute "iterator_types".
dosk::SmallVector<pyxo::utils::IteratorType> findIteratorTypes(pyxo::Operation *op);

}  // namespace test
