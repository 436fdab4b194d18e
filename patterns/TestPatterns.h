#pragma once

#include "dialect/Export.h"

namespace pyxo {

class RewritePatternSet;

}  // namespace pyxo

namespace test {

/// Adds the dialect's declarative patterns, which also serve to make test cases smaller.
TEST_EXPORT void populateTestReductionPatterns(pyxo::RewritePatternSet &patterns);

}  // namespace test
