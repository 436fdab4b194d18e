#pragma once

#include "test-dialect/Export.h"

namespace pyxo {

class RewritePatternSet;

}  // namespace pyxo

namespace test {

/// Appends the dialect's rules to the patterns.
TEST_EXPORT void populateTestReductionPatterns(pyxo::RewritePatternSet &patterns);

}  // namespace test
