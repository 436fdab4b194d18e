#pragma once

#include "test-dialect/Export.h"

namespace test {

/// Makes the passes known that drive patterns, with and without dialect conversion. Libraries know it as
/// `pyxo::test::registerPatternsTestPass`.
TEST_EXPORT void registerPatternsTestPass() __asm__("_ZN4pyxo4test24registerPatternsTestPassEv");

}  // namespace test

namespace pyxo {

/// Makes the pass "test-trait-folder" known.
TEST_EXPORT void registerTestTraitsPass();

// Both names are one namespace, so that files that use all of `pyxo` can still say `test`.
namespace test = ::test;

}  // namespace pyxo
