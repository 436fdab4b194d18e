#pragma once

#include <vector>

#include "dosk/Function.h"
#include "dosk/Result.h"
#include "pyxo/Export.h"

namespace pyxo {

class Operation;

/// Verifies an operation and all operations inside. Reports the first error and then stops. Changes nothing.
///
/// The verifier of an operation may call this function too, but this repeats checks. So a nested call returns
/// success without any check in two cases: if an outer call is still verifying the same operation, or after
/// 100,000 operations were verified repeatedly. The outer call then finds the errors.
PYXO_EXPORT dosk::LogicalResult verify(Operation *op);

namespace detail {

/// The operations directly in a symbol table that may be symbols or use symbols. If the verifier has just
/// visited the table, it has already collected them. This saves a second walk through a large program.
PYXO_EXPORT std::vector<Operation *> findSymbolOperations(Operation *table);

/// Runs a test of an attribute or type. If the current run of the verifier has done the same test before,
/// returns the old result, since many operations may share a large attribute. `testKey` identifies the test.
/// The result of `test` must only depend on `attributeOrType` and `testKey`.
PYXO_EXPORT bool testOnce(const void *attributeOrType, const void *testKey, dosk::function_ref<bool()> test);

}  // namespace detail
}  // namespace pyxo
