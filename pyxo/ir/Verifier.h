#pragma once

#include <vector>

#include "dosk/Result.h"
#include "pyxo/Export.h"

namespace pyxo {

class Operation;

/// Verifies an operation and all that it holds. The first fault is reported and ends it; nothing is changed.
///
/// Verifiers of operations may call it, and have each check and remark repeated, for up to 100,000
/// operations. Asked again about an operation that is still being verified, it leaves the judgement to the
/// run that is at it.
PYXO_EXPORT dosk::LogicalResult verify(Operation *op);

namespace detail {

/// The operations directly in a symbol table that concern symbols. Whoever is verifying the table has just
/// met them all, which saves another way through the memory of a large program.
std::vector<Operation *> findSymbolOperations(Operation *table);

}  // namespace detail
}  // namespace pyxo
