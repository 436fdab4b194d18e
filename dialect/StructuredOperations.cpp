/*
 * Reads the indexing maps and iterator types off an operation by attribute name, whatever its
 * class, and builds the terminator of a structured body.
 */
#include "dialect/StructuredOperations.h"

#include "attributes/Enumerations.h"
#include "pyxo/dialects/linalg/LinalgOps.h"

using namespace pyxo;

namespace test {

// Null if the attribute is missing or isn't an array.
ArrayAttr findIndexingMaps(Operation *op) {
  return dyn_cast_or_null<ArrayAttr>(op->getAttr("indexing_maps"));
}

// Elements of another kind are skipped, so the result can be shorter than the attribute's list. It
// is empty without a list.
dosk::SmallVector<utils::IteratorType> findIteratorTypes(Operation *op) {
  dosk::SmallVector<utils::IteratorType> types;
  if (auto list = dyn_cast_or_null<ArrayAttr>(op->getAttr("iterator_types")))
    for (Attribute element : list)
      if (auto type = dyn_cast_or_null<IteratorTypeAttr>(element))
        types.push_back(type.getValue());
  return types;
}

// The block needs at least one argument.
void yieldLastArgument(ImplicitLocOpBuilder &builder, Block &block) {
  linalg::YieldOp::create(builder, ValueRange(block.getArguments().take_back(1)));
}

}  // namespace test
