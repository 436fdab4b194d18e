#pragma once

#include "dialect/Export.h"

namespace pyxo {

/// Makes the pass "test-trait-folder" known.
TEST_EXPORT void registerTestTraitsPass();

// The dialect's own namespace is `::test`: files that use all of `pyxo` have to write the colons.
namespace test {

/// Makes the passes known that drive patterns, with and without dialect conversion.
TEST_EXPORT void registerPatternsTestPass();

}  // namespace test

}  // namespace pyxo
