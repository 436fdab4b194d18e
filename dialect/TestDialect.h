#pragma once

#include "dialect/Export.h"
#include "pyxo/ir/Dialect.h"

namespace test {

/// The dialect "test".
class TEST_EXPORT TestDialect : public pyxo::Dialect {
public:
  explicit TestDialect(pyxo::PYXOContext *context);

  static constexpr dosk::StringRef getDialectNamespace() { return "test"; }
};

}  // namespace test

PYXO_DECLARE_EXPLICIT_TYPE_ID(test::TestDialect)
