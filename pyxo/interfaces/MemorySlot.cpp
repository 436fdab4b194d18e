/*
 * Verifies that an operation that forwards a promotable slot also implements one of the two
 * promotion interfaces. Either one is enough; with neither, it emits an error and fails.
 */
#include "pyxo/interfaces/PromotableAliaserInterface.h"
#include "pyxo/interfaces/PromotableMemOpInterface.h"
#include "pyxo/interfaces/PromotableOpInterface.h"

namespace pyxo {

dosk::LogicalResult detail::verifyPromotableAliaser(Operation *self) {
  if (isa<PromotableOpInterface>(self) || isa<PromotableMemOpInterface>(self))
    return dosk::success();
  return self->emitOpError(
      "implements `PromotableAliaserInterface` but must also implement `PromotableOpInterface` "
      "or `PromotableMemOpInterface`.");
}

}  // namespace pyxo
