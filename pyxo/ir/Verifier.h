#pragma once

#include <vector>

#include "dosk/Function.h"
#include "dosk/Result.h"
#include "pyxo/Export.h"

namespace pyxo {

class Operation;

/// Verifies an operation and all that it holds. The first fault is reported and ends it; nothing is changed.
///
/// Verifiers of operations may call it, which repeats each check and remark. Success then need not mean that
/// it has looked: it leaves the judgement to the runs that it was called from when one of them is still at
/// the operation, or when 100,000 operations have been verified again.
PYXO_EXPORT dosk::LogicalResult verify(Operation *op);

namespace detail {

/// The operations directly in a symbol table that concern symbols. Whoever is verifying the table has just
/// met them all, which saves another way through the memory of a large program.
PYXO_EXPORT std::vector<Operation *> findSymbolOperations(Operation *table);

/// Runs a test of an attribute or type, or returns what it gave earlier in the current run of the verifier:
/// many operations may share a large one. `test` must depend on nothing but the two keys.
PYXO_EXPORT bool testOnce(const void *attributeOrType, const void *testKey, dosk::function_ref<bool()> test);

}  // namespace detail
}  // namespace pyxo
