#include "test-dialect/behaviour/StructuredOperations.h"

#include "pyxo/dialects/linalg/LinalgOps.h"
#include "test-dialect/attributes/Enumerations.h"
#include "test-dialect/ops/StructuredOperations.h"

using namespace pyxo;

namespace test {

ArrayAttr findIndexingMaps(Operation *op) { return dyn_cast<ArrayAttr>(op->getAttr("indexing_maps")); }

dosk::SmallVector<utils::IteratorType> findIteratorTypes(Operation *op) {
  dosk::SmallVector<utils::IteratorType> types;
  if (auto list = dyn_cast<ArrayAttr>(op->getAttr("iterator_types")))
    for (Attribute element : list)
      if (auto type = dyn_cast<IteratorTypeAttr>(element))
        types.push_back(type.getValue());
  return types;
}

/// Adds a terminator that yields the last argument of the block.
static void yieldLastArgument(ImplicitLocOpBuilder &builder, Block &block) {
  dosk::ArrayRef<BlockArgument> arguments = block.getArguments();
  linalg::YieldOp::create(builder, arguments.take_back(std::min<size_t>(arguments.size(), 1)));
}

void TestLinalgConvOp::regionBuilder(ImplicitLocOpBuilder &builder, Block &block,
                                     dosk::ArrayRef<NamedAttribute>, EmitErrorFn) {
  yieldLastArgument(builder, block);
}
void TestLinalgFillOp::regionBuilder(ImplicitLocOpBuilder &builder, Block &block,
                                     dosk::ArrayRef<NamedAttribute>, EmitErrorFn) {
  yieldLastArgument(builder, block);
}

}  // namespace test
