#pragma once

#include "pyxo/interfaces/IteratorType.h"
#include "pyxo/ir/BuiltinAttributes.h"
#include "pyxo/ir/Operation.h"

// Loop nests that say what they do in attributes of any operation.

namespace test {

/// "indexing_maps", or null.
pyxo::ArrayAttr findIndexingMaps(pyxo::Operation *op);
/// The kind of each loop, as "iterator_types" has it.
dosk::SmallVector<pyxo::utils::IteratorType> findIteratorTypes(pyxo::Operation *op);

}  // namespace test
