#pragma once

#include "pyxo/ir/OpHandle.h"

namespace pyxo {

/// Asks an operation what its results are, given the constants among its operands. Success with answers:
/// there is one for each result, and each can stand in for it. Success without: the operation changed in
/// place, or says so. Constants would fold to themselves for ever, so they are not asked.
PYXO_EXPORT dosk::LogicalResult foldWithConstants(Operation *op,
                                                  dosk::SmallVectorImpl<OpFoldResult> &answers);

/// A constant for a result of the operation, in no block yet; null when the operation's dialect can't make
/// it.
PYXO_EXPORT Operation *makeFoldedConstant(Operation *op, Attribute value, Type type);

}  // namespace pyxo
