#pragma once

#include "pyxo/ir/Dialect.h"

namespace pyxo {

class Tester;

/// Provides patterns that make a failing test case smaller.
class PYXO_EXPORT DialectReductionPatternInterface
    : public DialectInterface::Base<DialectReductionPatternInterface> {
public:
  explicit DialectReductionPatternInterface(Dialect *dialect) : Base(dialect) {}

  virtual void populateReductionPatterns(RewritePatternSet &patterns) const = 0;
  /// Provides patterns that ask `tester` whether the test case still fails.
  virtual void populateReductionPatternsWithTester(RewritePatternSet &patterns, Tester &tester) const;
};

}  // namespace pyxo
