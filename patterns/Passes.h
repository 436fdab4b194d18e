#pragma once

#include "dialect/Export.h"

namespace pyxo {

/// Makes the pass "test-trait-folder" known.
TEST_EXPORT void registerTestTraitsPass();

namespace test {

/// Makes the passes known that drive patterns, with and without dialect conversion.
TEST_EXPORT void registerPatternsTestPass();

}  // namespace test

}  // namespace pyxo
