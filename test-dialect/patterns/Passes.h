#pragma once

#include "test-dialect/Export.h"

namespace test {

/// Registers the passes that run patterns, with and without dialect conversion. The library exports it as
/// `pyxo::test::registerPatternsTestPass`.
TEST_EXPORT void registerPatternsTestPass() __asm__("_ZN4pyxo4test24registerPatternsTestPassEv");

}  // namespace test

namespace pyxo {

/// Registers the pass "test-trait-folder".
TEST_EXPORT void registerTestTraitsPass();

// Makes `pyxo::test` the same namespace as `test`. A separate one would hide `test` in files that use the
// namespace `pyxo`.
namespace test = ::test;

}  // namespace pyxo
