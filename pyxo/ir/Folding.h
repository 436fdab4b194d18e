#pragma once

#include "pyxo/ir/OpHandle.h"

namespace pyxo {

/// Tries to fold an operation, using the constants among its operands. On success, `answers` contains a valid
/// replacement for each result, or is empty if the operation was changed in place. Constants are never
/// folded, since they would fold to themselves again and again.
PYXO_EXPORT dosk::LogicalResult foldWithConstants(Operation *op,
                                                  dosk::SmallVectorImpl<OpFoldResult> &answers);

/// Creates a constant that can replace a result of the operation. The constant is in no block yet. Null if
/// the operation's dialect can't create it.
PYXO_EXPORT Operation *makeFoldedConstant(Operation *op, Attribute value, Type type);

}  // namespace pyxo
