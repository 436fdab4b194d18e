#pragma once

#include "pyxo/ir/Operation.h"

// Conditions for changes that must leave the program valid. Test passes may run on any program, so their
// patterns check these conditions before they change anything.

namespace test {

/// Whether an operation is, or may be, the terminator of its block.
bool endsItsBlock(pyxo::Operation *op);
/// Whether the blocks of `region` can be moved into a region of `parent`.
bool canHoldBlocks(pyxo::Operation *parent, pyxo::Region &region);
/// Whether the block would be valid if it ended before `op`.
bool canEndBlockBefore(pyxo::Operation *op);
/// Whether the block would be valid without `op`.
bool canBeErased(pyxo::Operation *op);
/// Whether an operation, or one nested in it, uses a value that is defined inside its parent.
bool needsValuesOfParent(pyxo::Operation *op);
/// Whether all symbol references in a region would keep their meaning inside `parent`.
bool keepsMeaningIn(pyxo::Region &region, pyxo::Operation *parent);
/// Whether an operation can be moved in front of its parent. This is never possible if the parent is a
/// function.
bool canMoveBeforeParent(pyxo::Operation *op);
/// The same for moving it behind its parent.
bool canMoveAfterParent(pyxo::Operation *op);

}  // namespace test
