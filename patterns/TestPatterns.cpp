#include "patterns/TestPatterns.h"

// The dialect has no declarative patterns yet; each will add itself here, beside the operations it matches.
void test::populateTestReductionPatterns(pyxo::RewritePatternSet &) {}
