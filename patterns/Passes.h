#pragma once

#include "dialect/Export.h"

namespace pyxo {

/// Makes the pass "test-trait-folder" known.
TEST_EXPORT void registerTestTraitsPass();

}  // namespace pyxo
