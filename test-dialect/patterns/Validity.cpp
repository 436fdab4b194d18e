#include "test-dialect/patterns/Validity.h"

#include <algorithm>

#include "pyxo/interfaces/FunctionOpInterface.h"
#include "pyxo/ir/Dominance.h"
#include "pyxo/ir/SymbolTable.h"

using namespace pyxo;

namespace test {

/// Whether the blocks of an operation must end in a terminator.
static bool needsTerminators(Operation *parent) {
  return parent && parent->isRegistered() && !parent->getName().getFacts().hasNoTerminator;
}

bool endsItsBlock(Operation *op) {
  return !op->getNextNode() &&
         (op->isKnownTerminator() || op->getNumSuccessors() > 0 || needsTerminators(op->getParentOp()));
}

/// Whether `last` may be the last operation of a block in `parent`. Null stands for an empty block.
static bool canEndBlock(Operation *last, Operation *parent) {
  return !needsTerminators(parent) || (last && last->mightBeTerminator());
}

bool canEndBlockBefore(Operation *op) {
  Operation *last = op->getPrevNode();
  // Without `op`, the previous operation ends the block. If it has successors, it would then branch to them.
  return canEndBlock(last, op->getParentOp()) && !(last && last->hasSuccessors());
}

bool canBeErased(Operation *op) { return op->getNextNode() || canEndBlockBefore(op); }

bool needsValuesOfParent(Operation *op) {
  Operation *parent = op->getParentOp();
  WalkResult result = op->walk([&](Operation *nested) {
    for (Value operand : nested->getOperands()) {
      Operation *outer = operand.getParentBlock()->getParentOp();
      if (parent->isAncestor(outer) && !op->isAncestor(outer))
        return WalkResult::Interrupt;
    }
    return WalkResult::Advance;
  });
  return result == WalkResult::Interrupt;
}

bool keepsMeaningIn(Region &region, Operation *parent) {
  SymbolTableCollection symbolTables;
  return SymbolTable::keepsMeaningIn(region, parent, symbolTables);
}

bool canHoldBlocks(Operation *parent, Region &region) {
  if (region.empty())
    return true;
  return !parent->getName().getFacts().limitsBlocks && keepsMeaningIn(region, parent) &&
         std::all_of(region.begin(), region.end(),
                     [&](Block &block) { return canEndBlock(block.getTerminator(), parent); });
}

/// Whether an operation can be moved out of its parent: it uses no values from inside, and its symbols keep
/// their meaning.
static bool canLeaveParent(Operation *op) {
  Operation *parent = op->getParentOp();
  if (!parent || !parent->getBlock() || isa<FunctionOpInterface>(parent) || op->isKnownTerminator() ||
      op->hasSuccessors() || !canBeErased(op) || needsValuesOfParent(op))
    return false;
  SymbolTableCollection symbolTables;
  return SymbolTable::keepsMeaningIn(op, parent->getParentOp(), symbolTables);
}

/// Whether operations inside `parent` can use values from outside.
static bool canSeeOut(Operation *parent) { return !parent->getName().getFacts().isIsolatedFromAbove; }

bool canMoveBeforeParent(Operation *op) {
  // The users inside the parent must be able to use a value from outside.
  return canLeaveParent(op) && (op->use_empty() || canSeeOut(op->getParentOp()));
}

bool canMoveAfterParent(Operation *op) {
  // If users of the operation stay inside the parent, they use its results before it is defined. That is only
  // valid in a graph region.
  return canLeaveParent(op) &&
         (op->use_empty() || (canSeeOut(op->getParentOp()) &&
                              getRegionKind(*op->getParentOp()->getParentRegion()) != RegionKind::SSACFG));
}

}  // namespace test
