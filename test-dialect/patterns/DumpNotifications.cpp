#include "test-dialect/patterns/DumpNotifications.h"

#include "dosk/Stream.h"

using namespace pyxo;

namespace test {

using dosk::outs;

void DumpNotifications::notifyOperationInserted(Operation *op, InsertPoint previous) {
  outs() << "notifyOperationInserted: " << op->getName();
  if (!previous.isSet())
    outs() << ", was unlinked\n";
  else if (Operation *next = previous.getOperation())
    outs() << ", previous = " << next->getName() << '\n';
  else
    outs() << ", was last in block\n";
}

void DumpNotifications::notifyBlockInserted(Block *block, Region *previous, Block *) {
  outs() << "notifyBlockInserted into ";
  if (Operation *parent = block->getParentOp())
    outs() << parent->getName() << ": ";
  else
    outs() << "unknown op: ";
  outs() << (previous ? "was linked\n" : "was unlinked\n");
}

void DumpNotifications::notifyBlockErased(Block *) { outs() << "notifyBlockErased\n"; }
void DumpNotifications::notifyOperationModified(Operation *op) {
  outs() << "notifyOperationModified: " << op->getName() << '\n';
}
void DumpNotifications::notifyOperationReplaced(Operation *op, ValueRange) {
  outs() << "notifyOperationReplaced: " << op->getName() << '\n';
}
void DumpNotifications::notifyOperationErased(Operation *op) {
  outs() << "notifyOperationErased: " << op->getName() << '\n';
}

}  // namespace test
