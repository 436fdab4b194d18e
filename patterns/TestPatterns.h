#pragma once

#include "dialect/Export.h"

namespace pyxo {

class RewritePatternSet;

}  // namespace pyxo

namespace test {

/// Adds the dialect's declarative patterns, after those that are there.
void populateWithGenerated(pyxo::RewritePatternSet &patterns);
/// Adds one of them, which makes a "test.op_b" of a "test.op_a".
void addTestNamedPatternRule(pyxo::RewritePatternSet &patterns);

/// The same, for those who make test cases smaller.
TEST_EXPORT void populateTestReductionPatterns(pyxo::RewritePatternSet &patterns);

}  // namespace test
