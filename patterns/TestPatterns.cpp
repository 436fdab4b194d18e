#include "patterns/TestPatterns.h"

// Each declarative pattern will add itself here.
void test::populateWithGenerated(pyxo::RewritePatternSet &) {}

void test::populateTestReductionPatterns(pyxo::RewritePatternSet &patterns) {
  populateWithGenerated(patterns);
}
