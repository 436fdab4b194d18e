#pragma once

#include "test-dialect/Export.h"

namespace pyxo {

class RewritePatternSet;

}  // namespace pyxo

namespace test {

/// Adds the dialect's declarative patterns, after those that are there.
TEST_EXPORT void populateTestReductionPatterns(pyxo::RewritePatternSet &patterns);

}  // namespace test
