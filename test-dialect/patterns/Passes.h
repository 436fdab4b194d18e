#pragma once

#include "test-dialect/Export.h"

namespace test {

/// Registers all test passes except "test-trait-folder". The library exports the function as
/// `pyxo::test::registerPatternsTestPass`, for callers that declare it there.
TEST_EXPORT void registerPatternsTestPass() __asm__("_ZN4pyxo4test24registerPatternsTestPassEv");

}  // namespace test

namespace pyxo {

/// Registers the pass "test-trait-folder".
TEST_EXPORT void registerTestTraitsPass();

// Makes `pyxo::test` the same namespace as `test`. If it were another namespace, `test` would be ambiguous in
// files that use the namespace `pyxo`.
namespace test = ::test;

}  // namespace pyxo
